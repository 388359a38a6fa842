import { describe, expect, test } from 'vitest';
import { toMessageSyncPage } from './chatMessages.ts';
import { MessageList } from './messageList.ts';
import {
  backToUnreadVisible,
  compareSeq,
  confirmReceiptLenient,
  confirmReceiptStrict,
  firstUnreadIndex,
  isReceiptBehind,
  maxSeqOf,
  mergeLatestPage,
  mergeMessages,
  newestSeq,
  oldestSeq,
  seenSeqs,
  toSeq,
} from './messageSeq.ts';

const longest = '9223372036854775807';

test.each([
  [7, '7'],
  [` ${longest} `, longest],
  ['9223372036854775808', ''],
  [2 ** 53, ''],
  ['007', ''],
  [0, ''],
  [-1, ''],
  [1.5, ''],
  [undefined, ''],
])('the position %j', (value, seq) => {
  expect(toSeq(value)).toBe(seq);
});

test('positions beyond the exact numbers keep their order', () => {
  expect([longest, '100', '9007199254740993', '99', '', '9007199254740992'].sort(compareSeq)).toEqual([
    '',
    '99',
    '100',
    '9007199254740992',
    '9007199254740993',
    longest,
  ]);
  expect([maxSeqOf(['9', null, 10, '011']), maxSeqOf([])]).toEqual(['10', '']);
});

/** Messages named by their position; one without a position has its name alone. */
const page = (...names: (number | string)[]) =>
  toMessageSyncPage({ list: names.map((name) => ({ messageId: name, seq: typeof name === 'number' ? name : '' })) }).messages;
const listOf = (...names: (number | string)[]) => mergeMessages(MessageList.empty, page(...names));
const names = (list: MessageList) => Array.from(list, ({ id }) => id).join(' ');

test('the first unread message is the first one after the read position', () => {
  const list = listOf(5, 7, 9, 'draft');
  expect(['', '4', '5', '8', '9'].map((read) => firstUnreadIndex(list, read))).toEqual([0, 0, 1, 2, -1]);
  expect([oldestSeq(list), newestSeq(list), newestSeq(listOf('draft')), newestSeq(page())]).toEqual(['5', '9', '', '']);
  expect([backToUnreadVisible(-1, '9', ''), backToUnreadVisible(1, '9', '8'), backToUnreadVisible(1, '9', '9')]).toEqual([
    false,
    true,
    false,
  ]);
});

describe('reading the latest page again', () => {
  test.each([
    // list, page, whether more is older, newest when the reading began, result
    ['keeps what is older', [1, 2, 3, 4], [3, 4, 5], true, '4', '1 2 3 4 5'],
    ['drops what the page no longer holds', [1, 2, 3, 4, 'x'], [2, 4], true, '4', '1 2 4'],
    ['empties a cleared conversation', [1, 2, 3], [], false, '3', ''],
    ['drops what is older when the service has nothing older', [1, 2, 3], [3, 4], false, '3', '3 4'],
    ['keeps what came while the page was on its way', [1, 2, 3, 4], [2, 3], true, '3', '1 2 3 4'],
  ])('%s', (_rule, list, latest, hasMore, newestBefore, expected) => {
    expect(names(mergeLatestPage(listOf(...list), { messages: page(...latest), hasMore }, newestBefore))).toBe(expected);
  });

  test('changes nothing on the screen when nothing changed', () => {
    const list = listOf(1, 2, 3, 4);
    expect(mergeLatestPage(list, { messages: page(3, 4), hasMore: true }, '4')).toBe(list);
    const longer = mergeLatestPage(list, { messages: page(3, 4, 5), hasMore: true }, '4');
    expect(longer.at(3)).toBe(list.at(3));
  });
});

test.each([
  ['a row seen to its end', [{ seq: '5', top: 0, bottom: 50 }], '5'],
  ['a row cut off below', [{ seq: '5', top: 60, bottom: 102 }], ''],
  ['a row that ends a hair below', [{ seq: '5', top: 60, bottom: 101 }], '5'],
  ['a row above the view', [{ seq: '5', top: -50, bottom: 0 }], ''],
  ['a row that fills the view', [{ seq: '5', top: -10, bottom: 300 }], '5'],
  ['a row that takes no room', [{ seq: '5', top: 10, bottom: 10 }], ''],
  ['the furthest of several', ['9', '10', undefined].map((seq) => ({ seq, top: 0, bottom: 50 })), '10'],
])('what is read: %s', (_case, rows, seq) => {
  expect(seenSeqs(rows, { top: 0, bottom: 100 }).at(-1) ?? '').toBe(seq);
  expect(seenSeqs(rows, { top: 100, bottom: 100 })).toEqual([]);
});

test.each([
  // answered position for a receipt of 5; strict, lenient, behind
  [5, '5', '5', false],
  ['12', '12', '12', false],
  ['4', '', '5', true],
  [0, '', '5', true],
  ['0', '', '5', true],
  [undefined, '', '', false],
  ['soon', '', '', false],
])('the answer %j to a receipt of 5', (lastReadSeq, strict, lenient, behind) => {
  const answer = { lastReadSeq };
  expect([
    confirmReceiptStrict('5', answer, 'lastReadSeq'),
    confirmReceiptLenient('5', answer, 'lastReadSeq'),
    isReceiptBehind('5', answer),
  ]).toEqual([strict, lenient, behind]);
});
