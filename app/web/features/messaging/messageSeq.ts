import type { Row } from '#web/shared/api/answerReaders.ts';
import { idOrEmpty } from '#web/shared/api/businessId.ts';
import type { ChatMessage, MessageSyncPage } from './chatMessages.ts';
import { boundary, type MessageList } from './messageList.ts';

/** A message's position in its conversation: positive decimal text, never a number. Empty where there is none. */
export type MessageSeq = string;

export const toSeq = (value: unknown): MessageSeq => idOrEmpty(value);

/** No position is lower than any other. */
export const compareSeq = (one: MessageSeq, other: MessageSeq): number =>
  one.length - other.length || (one < other ? -1 : Number(one > other));

export const isSeqAfter = (one: MessageSeq, other: MessageSeq): boolean => compareSeq(one, other) > 0;

export const maxSeqOf = (values: readonly unknown[]): MessageSeq => values.map(toSeq).sort(compareSeq).at(-1) ?? '';

/** A page or a list in message order, in which messages without a position come last. */
type Messages = readonly ChatMessage[] | MessageList;

export const oldestSeq = (messages: Messages): MessageSeq => toSeq(messages.at(0)?.seq);

export const newestSeq = (messages: Messages): MessageSeq => toSeq(messages.at(boundary(messages, ({ seq }) => !seq) - 1)?.seq);

/** The list with a page in it; of two copies of a message the page's counts. */
export const mergeMessages = (list: MessageList, page: Iterable<ChatMessage>): MessageList => list.exchange([], page);

/**
 * The list after its newest page was read again: what the page no longer holds is gone. `newestBefore` is the newest
 * position in the list when the reading began, for what came since is not in the page and must stay.
 */
export function mergeLatestPage(
  list: MessageList,
  { messages, hasMore }: Pick<MessageSyncPage, 'messages' | 'hasMore'>,
  newestBefore: MessageSeq,
): MessageList {
  const oldest = oldestSeq(messages);
  const start = hasMore ? boundary(list, ({ seq }) => !seq || !isSeqAfter(oldest, seq)) : 0;
  const covered = list.slice(start).filter(({ seq }) => !isSeqAfter(seq, newestBefore));
  return list.exchange(covered, messages);
}

/** The index of the first message after the read position; -1 when there is none. */
export function firstUnreadIndex(messages: Messages, readSeq: MessageSeq): number {
  const index = boundary(messages, ({ seq }) => !seq || isSeqAfter(seq, readSeq));
  return messages.at(index)?.seq ? index : -1;
}

/** Whether there is a way back to the first unread message: not once the newest one is known as read. */
export const backToUnreadVisible = (dividerIndex: number, newest: MessageSeq, confirmedRead: MessageSeq): boolean =>
  dividerIndex >= 0 && (newest === '' || isSeqAfter(newest, confirmedRead));

interface Span {
  readonly top: number;
  readonly bottom: number;
}

interface DrawnRow extends Span {
  readonly seq: unknown;
}

/** The positions, from the oldest on, that the reader has seen to their end, or that fill the whole view. */
export function seenSeqs(rows: readonly DrawnRow[], view: Span): readonly MessageSeq[] {
  if (view.bottom <= view.top) return [];
  const isSeen = ({ top, bottom }: Span) =>
    bottom > top && ((bottom > view.top && bottom <= view.bottom + 1) || (top <= view.top && bottom >= view.bottom));
  const seqs = rows.filter(isSeen).map(({ seq }) => toSeq(seq));
  return seqs.filter(Boolean).sort(compareSeq);
}

/** Measures the drawn rows of a message list, which carry their position as `data-seq`. */
export function measureSeenSeqs(list: Element): readonly MessageSeq[] {
  const { top, bottom } = list.getBoundingClientRect();
  const rows = Array.from(list.querySelectorAll<HTMLElement>('[data-seq]'), (row) => {
    const box = row.getBoundingClientRect();
    return { seq: row.dataset.seq, top: box.top, bottom: box.bottom };
  });
  return seenSeqs(rows, { top: Math.max(0, top), bottom: Math.min(window.innerHeight, bottom) });
}

export type ReceiptField = 'lastReadSeq' | 'lastDeliveredSeq';

/** Which position an answer to a receipt confirms; none when it does not. */
export type ReceiptRule = (posted: MessageSeq, answer: Row, field: ReceiptField) => MessageSeq;

export const confirmReceiptStrict: ReceiptRule = (posted, answer, field) => {
  const known = toSeq(answer[field]);
  return isSeqAfter(posted, known) ? '' : known;
};

/** Takes an older position for a confirmation too: then it is the list that is out of date, not the receipt. */
export const confirmReceiptLenient: ReceiptRule = (posted, answer, field) =>
  confirmReceiptStrict(posted, answer, field) || (isReceiptBehind(posted, answer, field) ? posted : '');

export function isReceiptBehind(posted: MessageSeq, answer: Row, field: ReceiptField = 'lastReadSeq'): boolean {
  const known = String(answer[field]) === '0' ? '0' : toSeq(answer[field]);
  return posted !== '' && known !== '' && isSeqAfter(posted, known);
}
