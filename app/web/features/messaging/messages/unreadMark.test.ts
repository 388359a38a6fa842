import { expect, test } from 'vitest';
import { moveMark } from './unreadMark.ts';

test('away from the end the unread mark leaves its old room open, and the end closes it', () => {
  const atEnd = moveMark([], { id: '1' }, true);
  const away = moveMark(atEnd, { id: '2' }, false);
  expect([atEnd, away]).toEqual([['1'], ['1', '2']]);
  // The same list again, or drawing would never end.
  expect(moveMark(away, { id: '2' }, false)).toBe(away);
  const back = moveMark(away, { id: '2' }, true);
  expect(back).toEqual(['2']);
  expect(moveMark(back, { id: '2' }, true)).toBe(back);
  expect(moveMark(back, undefined, true)).toEqual([]);
});
