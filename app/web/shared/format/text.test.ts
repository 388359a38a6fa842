import { describe, expect, test } from 'vitest';
import { clampText, firstCharacter, firstText, moneyText, pointsText, textOr } from './text.ts';

test.each([
  [0, '0'],
  [' a b ', 'a b'],
  ['   ', 'none'],
  [null, 'none'],
  [undefined, 'none'],
  [{}, 'none'],
  [[1, 2], 'none'],
])('the text of %j is "%s"', (value, text) => {
  expect(textOr(value, 'none')).toBe(text);
});

test('the first text is that of the first value that has one', () => {
  expect(firstText(null, ' ', 0, 'later')).toBe('0');
  expect(firstText(undefined, '')).toBe('');
});

test.each([
  [' 林沐', '林'],
  ['a1', 'a'],
  ['e\u0301lan', 'e\u0301'],
  ['1\uFE0F\u20E3 号', '1\uFE0F\u20E3'],
  ['👩‍👧 妈妈', '👩‍👧'],
  [' ', ''],
])('the name "%s" begins with "%s"', (name, first) => {
  expect(firstCharacter(name)).toBe(first);
});

describe('a clamped text', () => {
  test.each([
    ['is one line', 'a\n\n  b', 5, 'a b'],
    ['is whole when it just fits', 'abcde', 5, 'abcde'],
    ['ends without a blank', 'abcd efgh', 5, 'abcd…'],
    ['never ends in half a character', 'abcd😀', 5, 'abcd…'],
  ])('%s', (_rule, value, max, line) => {
    expect(clampText(value, '', max)).toBe(line);
  });

  test('has 110 characters at most, also when it is the fallback', () => {
    expect(clampText(null, 'a'.repeat(200))).toBe(`${'a'.repeat(110)}…`);
  });
});

test.each([
  [undefined, '金额待定'],
  ['  ', '金额待定'],
  [0, '¥0'],
  [800, '¥800'],
  ['1234.5', '¥1,234.50'],
  [1000.55, '¥1,000.55'],
  [-20, '-¥20'],
  [' 99.999 ', '¥100'],
  [' 面议 ', '面议'],
])('the amount %j is shown as %s', (value, text) => {
  expect(moneyText(value)).toBe(text);
});

test('points are grouped, and a dash stands for none', () => {
  expect([12_345.678, 0, null].map(pointsText)).toEqual(['12,345.68', '0', '—']);
});
