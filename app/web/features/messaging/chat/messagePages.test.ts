import { expect, test } from 'vitest';
import { toMessageSyncPage } from '#web/features/messaging/chatMessages.ts';
import { pageBackToSeq, pageForwardFromSeq } from './messagePages.ts';

/** A conversation with the messages 1 to 10 that gives three at a time. */
const conversation = {
  before: async (cursor = '11') => {
    const end = Number(cursor) - 1;
    const start = Math.max(1, end - 2);
    return syncPage(start, end, start > 1);
  },
  after: async (cursor: string) => {
    const start = Number(cursor) + 1;
    const end = Math.min(10, start + 2);
    return syncPage(start, end, end < 10);
  },
};

const syncPage = (start: number, end: number, hasMore: boolean) =>
  toMessageSyncPage({
    list: Array.from({ length: end - start + 1 }, (_, index) => ({ messageId: start + index, seq: start + index })),
    hasMore,
    lastReadSeq: end,
  });

const seqs = (read: { messages: Iterable<{ seq: string }> } | null) => read && Array.from(read.messages, ({ seq }) => Number(seq));

test.each([
  ['7', [5, 6, 7, 8, 9, 10], true],
  ['8', [8, 9, 10], true],
  ['', [8, 9, 10], true],
  ['1', [1, 2, 3, 4, 5, 6, 7, 8, 9, 10], false],
])('paging back to %j reads no further than it must', async (target, expected, hasMore) => {
  const read = await pageBackToSeq(conversation.before, target);
  expect([seqs(read), read?.hasMore, read?.lastReadSeq]).toEqual([expected, hasMore, '10']);
});

test('paging forward reads all that came since', async () => {
  const read = await pageForwardFromSeq(conversation.after, '2');
  expect([seqs(read), read?.lastReadSeq]).toEqual([[3, 4, 5, 6, 7, 8, 9, 10], '10']);
});

test('a cursor that stands still ends the reading, and so does nobody waiting', async () => {
  const standingStill = async () => syncPage(5, 6, true);
  await expect(pageBackToSeq(standingStill, '1')).rejects.toThrow('消息分页游标未推进，请重试');
  await expect(pageForwardFromSeq(standingStill, '6')).rejects.toThrow('消息分页游标未推进，请重试');

  const leftAfter = (pages: number) => async () => (pages-- > 0 ? syncPage(5, 6, true) : null);
  expect([await pageBackToSeq(leftAfter(0), '1'), await pageBackToSeq(leftAfter(1), '1')]).toEqual([null, null]);
  expect(await pageForwardFromSeq(leftAfter(1), '4')).toBeNull();
});
