import fc from 'fast-check';
import { expect, test } from 'vitest';
import { type ChatMessage, compareMessages, toMessageSyncPage } from './chatMessages.ts';
import { MessageList, messageKey } from './messageList.ts';
import { mergeLatestPage, mergeMessages, newestSeq } from './messageSeq.ts';

const pageOf = (rows: readonly object[]) => toMessageSyncPage({ list: rows }).messages;

const row = fc
  .record({
    messageId: fc.nat(300).map(String),
    seq: fc.constantFrom('', ...Array.from({ length: 400 }, (_, index) => `${index + 1}`)),
    content: fc.constantFrom('x', 'y'),
  })
  // A message keeps the client's id, where it has one, in every copy.
  .map((message) => ({ ...message, clientMessageId: message.messageId.endsWith('7') ? `client-${message.messageId}` : '' }));

/** One message for each key, the newest copy, in order. */
function plainMerge(pages: readonly (readonly ChatMessage[])[]) {
  const byKey = new Map<string, ChatMessage>();
  for (const message of pages.flat()) byKey.set(messageKey(message), message);
  return [...byKey.values()].sort(compareMessages);
}

test('pages in any order and with any overlap give each message once, as last read, in its place', () => {
  fc.assert(
    fc.property(fc.array(fc.uniqueArray(row, { selector: ({ seq }) => seq, maxLength: 200 }), { maxLength: 8 }), (rows) => {
      const pages = rows.map(pageOf);
      const lists = [MessageList.empty];
      for (const page of pages) lists.push(mergeMessages(lists.at(-1)!, page));
      // The earlier lists must still be what they were.
      for (const [count, list] of lists.entries()) {
        const expected = plainMerge(pages.slice(0, count));
        expect([...list]).toEqual(expected);
        expect(list.length).toBe(expected.length);
        expect([list.at(0), list.at(130), list.at(-1)]).toEqual([expected[0], expected[130], expected.at(-1)]);
        expect(list.slice(3, 135)).toEqual(expected.slice(3, 135));
      }
    }),
  );
});

/** How often messages are looked at when a conversation of this size gets a new one, an older page and its latest page once more. */
function looksInConversationOf(size: number): number {
  const page = (first: number, content = '在吗') =>
    pageOf(Array.from({ length: 100 }, (_, index) => ({ messageId: first + index, seq: first + index, content })));
  let looks = 0;
  const watched = (message: ChatMessage) =>
    new Proxy(message, {
      get(target, name) {
        looks += 1;
        return Reflect.get(target, name);
      },
    });
  let list = MessageList.empty;
  for (let first = size + 1; first > 100; first -= 100) list = mergeMessages(list, page(first).map(watched));
  expect(list.length).toBe(size);

  looks = 0;
  list = mergeMessages(list, page(size + 101).slice(0, 1));
  list = mergeMessages(list, page(1));
  list = mergeLatestPage(list, { messages: page(size + 2, '已编辑'), hasMore: true }, newestSeq(list));
  expect([list.length, list.at(-2)?.content]).toEqual([size + 101, '已编辑']);
  return looks;
}

test('a page costs the same in a conversation of 2,000 and of 20,000 messages', () => {
  expect(looksInConversationOf(20_000)).toBeLessThan(looksInConversationOf(2_000) * 1.05);
});
