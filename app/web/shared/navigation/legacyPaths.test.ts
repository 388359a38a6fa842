/*
 * Checks where old addresses lead, including which parts of their query survive the move.
 */
import { expect, test } from 'vitest';
import { legacyRedirectTarget, legacyTaskDetailPath } from './legacyPaths.ts';

// A trailing slash is ignored, only "ui-preview=1" is carried along, and "/tasks" moves only with
// the invitations view. Null means that the address is still its own.
test.each([
  ['/me/wallet', 'ui-preview=1', '/profile/wallet?ui-preview=1'],
  ['/me/notifications/', 'ui-preview=0', '/notifications'],
  ['/tasks', 'view=invitations&status=left', '/messages?section=contacts&contactView=projects&contactStatus=left&contactsReturn=tasks'],
  ['/task-invitations', 'contactStatus=x&status=pending', '/messages?section=contacts&contactView=projects&contactStatus=pending'],
  ['/tasks', 'view=mine', null],
  ['/me/other', '', null],
])('%s?%s leads to %s', (path, search, target) => {
  expect(legacyRedirectTarget(path, search)).toBe(target);
});

// The blanks around 42 are trimmed after decoding. Without a valid id the rest of the query is
// dropped too.
test.each([
  ['id=42&tab=log', '/tasks/42?tab=log'],
  ['id=%2042%20', '/tasks/42'],
  ['id=0', '/tasks'],
  ['id=x&tab=log', '/tasks'],
])('the old task address with %s leads to %s', (search, target) => {
  expect(legacyTaskDetailPath(search)).toBe(target);
});
