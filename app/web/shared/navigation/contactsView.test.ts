/*
 * Checks both directions between the contacts view and its address: writing it over existing
 * parameters, and reading it back with defaults.
 */
import { expect, test } from 'vitest';
import { contactsSearchParams, parseContactsView } from './contactsView.ts';

test.each([
  ['groups', 'left', 'keep=1&section=contacts&contactView=groups'],
  ['projects', 'left', 'keep=1&section=contacts&contactView=projects&contactStatus=left'],
  ['appointments', 'unknown', 'keep=1&section=contacts&contactView=appointments&contactStatus=all'],
  ['unknown', 'left', 'keep=1&section=contacts&contactView=friends'],
])('the address of %s with status %s', (view, status, address) => {
  // The unrelated "keep" must survive, while the four parameters that name a conversation or tab
  // must go. The status is written only for projects and appointments, and an unknown one becomes
  // "all".
  const given = 'keep=1&conversation=5&conversationId=5&segment=a&tab=b';
  expect(contactsSearchParams(given, view, status).toString()).toBe(address);
});

test('an address is read with defaults for what it lacks or gets wrong', () => {
  expect(parseContactsView('contactView=x&contactStatus=y')).toEqual({
    view: 'friends',
    status: 'all',
    detailOpen: false,
    returnToTasks: false,
  });
  expect(parseContactsView('contactView=projects&contactStatus=pending&contactsReturn=tasks')).toEqual({
    view: 'projects',
    status: 'pending',
    detailOpen: true,
    returnToTasks: true,
  });
});
