import { type ChatMessage, isSystemNotice } from '#web/features/messaging/chatMessages.ts';
import type { MessageList } from '#web/features/messaging/messageList.ts';
import { firstUnreadIndex, isSeqAfter, type MessageSeq, oldestSeq } from '#web/features/messaging/messageSeq.ts';

/** Nobody leaves their own words unread, nor a line about who came and went. */
const awaitsReading = (message: ChatMessage) => !message.mine && !message.recalled && !isSystemNotice(message);

/** What others have left for the reader after a position. */
export function firstUnread(messages: MessageList, readSeq: MessageSeq): ChatMessage | undefined {
  const start = firstUnreadIndex(messages, readSeq);
  for (let index = start; index >= 0 && index < messages.length; index += 1) {
    const message = messages.at(index);
    if (message && awaitsReading(message)) return message;
  }
  return undefined;
}

export function messagesAfter(messages: MessageList, after: MessageSeq): readonly ChatMessage[] {
  const index = firstUnreadIndex(messages, after);
  return index < 0 ? [] : messages.slice(index);
}

export const countUnread = (messages: MessageList, readSeq: MessageSeq): number =>
  messagesAfter(messages, readSeq).filter(awaitsReading).length;

/** How much others have written after a position. */
export const countNewMessages = (messages: MessageList, after: MessageSeq): number =>
  messagesAfter(messages, after).filter(({ mine }) => !mine).length;

export interface Loaded {
  readonly messages: MessageList;
  readonly hasOlder: boolean;
}

/** Whether all that follows a position is loaded. Else the first unread message may be an older one than the list has. */
export const isLoadedSince = ({ messages, hasOlder }: Loaded, seq: MessageSeq): boolean =>
  !hasOlder || !isSeqAfter(oldestSeq(messages), seq);

/**
 * Whether a receipt for what is on the screen says the truth: it covers all messages before its position,
 * so none of them may still wait above the one from which on the reader has seen them.
 */
export function mayCount(loaded: Loaded, readSeq: MessageSeq, seenFrom: MessageSeq): boolean {
  const next = firstUnread(loaded.messages, readSeq);
  return !next || (isLoadedSince(loaded, readSeq) && !isSeqAfter(seenFrom, next.seq));
}
