/*
 * Checks that an accepted path comes back unchanged, with query and fragment, and that anything
 * else gives the messages page.
 */
import { expect, test } from 'vitest';
import { safeReturnPath } from './safeReturnPath.ts';

test.each(['/tasks/12?tab=log#end', '/loginx', '/'])('returns to %j', (path) => {
  expect(safeReturnPath(path)).toBe(path);
});

// Browsers read a backslash in such an address as a slash, so the third value would lead to
// another host like the first.
test.each([
  '//other.example',
  'https://other.example',
  '/\\other.example',
  '/a b',
  '/a\tb',
  '/login',
  '/login?x=1',
  '/register/',
  '/forgot-password#x',
  '',
  undefined,
  { pathname: '/tasks' },
])('does not return to %j', (value) => {
  expect(safeReturnPath(value)).toBe('/messages');
});
