/*
 * Checks exact paths, numeric segments and the two prefixes, and that zero or leading zeros make
 * no id.
 */
import { expect, test } from 'vitest';
import { restoredUiKind } from './restoredUiKind.ts';

test.each([
  ['/tasks/', 'tasks'],
  ['/tasks/12', 'task-detail'],
  ['/tasks/0', undefined],
  ['/tasks/007', undefined],
  ['/tasks/publish', 'task-form'],
  ['/agents/connections/new', 'integration'],
  ['/agents/12/test', 'integration'],
  ['/billing/plans/3', 'billing'],
  ['/cloud-fde/cases/x', 'fde'],
  ['/', undefined],
])('%s is a screen of kind %s', (path, kind) => {
  expect(restoredUiKind(path)).toBe(kind);
});
