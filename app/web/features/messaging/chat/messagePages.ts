import type { MessageSyncPage } from '#web/features/messaging/chatMessages.ts';
import { MessageList } from '#web/features/messaging/messageList.ts';
import { isSeqAfter, type MessageSeq, mergeMessages, newestSeq, oldestSeq, toSeq } from '#web/features/messaging/messageSeq.ts';

/** Reads one page at a cursor. Null when nobody waits for it any more; then the whole reading ends with null. */
type ReadPage<Cursor> = (cursor: Cursor) => Promise<MessageSyncPage | null>;

/** Reads from the newest page back until the target position is among the messages. */
export async function pageBackToSeq(readPage: ReadPage<MessageSeq | undefined>, target: MessageSeq) {
  const newest = await readPage(undefined);
  let messages = MessageList.empty;
  let page = newest;
  while (newest && page) {
    messages = mergeMessages(messages, page.messages);
    const cursor = oldestSeq(page.messages);
    if (!page.hasMore || !target || !isSeqAfter(cursor, target))
      return { messages, hasMore: page.hasMore, lastReadSeq: newest.lastReadSeq };
    page = await readPage(cursor);
    if (page?.messages.length) assertProgress(isSeqAfter(cursor, oldestSeq(page.messages)));
  }
  return null;
}

/** Reads all that came after a position, however many pages it fills. */
export async function pageForwardFromSeq(readPage: ReadPage<MessageSeq>, after: MessageSeq) {
  let messages = MessageList.empty;
  for (let cursor = after; ; ) {
    const page = await readPage(cursor);
    if (!page) return null;
    messages = mergeMessages(messages, page.messages);
    if (!page.hasMore) return { messages, lastReadSeq: page.lastReadSeq };
    const next = toSeq(page.nextAfterSeq) || newestSeq(page.messages);
    assertProgress(isSeqAfter(next, cursor));
    cursor = next;
  }
}

/** A cursor that stands still would be asked for ever. */
function assertProgress(hasMoved: boolean): void {
  if (!hasMoved) throw new Error('消息分页游标未推进，请重试');
}
