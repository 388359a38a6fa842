/*
 * Translates between the contacts view and the query of the messages page. Reading and writing
 * check names against the same two lists, so an unknown view becomes "friends" and an unknown
 * status "all". Query functions work on their own copy and leave the caller's parameters as they
 * were. A sought friend travels in the link's state, not in the address.
 */
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';

/** The contacts workspace keeps its view in the address of the messages page. */
const views = [
  'friends',
  'search',
  'requests',
  'groups',
  'collaborators',
  'appointments',
  'projects',
  'reports',
  'blocks',
  'matches',
] as const;
const statuses = ['all', 'pending', 'accepted', 'rejected', 'left'] as const;

export type ContactsView = (typeof views)[number];
export type ContactsStatus = (typeof statuses)[number];

export function parseContactsView(search: string | URLSearchParams) {
  const query = new URLSearchParams(search);
  const view = oneOf(views, query.get('contactView')) ?? 'friends';
  return {
    view,
    status: oneOf(statuses, query.get('contactStatus')) ?? 'all',
    detailOpen: view !== 'friends',
    returnToTasks: query.get('contactsReturn') === 'tasks',
  };
}

export function contactsSearchParams(search: string | URLSearchParams, view: string, status = 'all'): URLSearchParams {
  const query = new URLSearchParams(search);
  // These would otherwise stay in the address beside the contacts section.
  for (const name of ['conversation', 'conversationId', 'segment', 'tab']) query.delete(name);
  query.set('section', 'contacts');
  query.set('contactView', oneOf(views, view) ?? 'friends');
  // Tests the view as given, so an unknown one, written as "friends", also loses any status left
  // from before.
  if (view === 'projects' || view === 'appointments') query.set('contactStatus', oneOf(statuses, status) ?? 'all');
  else query.delete('contactStatus');
  return query;
}

export function contactsProjectsUrl(search = '', returnToTasks = false): string {
  const given = new URLSearchParams(search);
  // Starts from an empty query: of the given search only a valid status and the preview flag are
  // carried over.
  const query = new URLSearchParams({ section: 'contacts', contactView: 'projects' });
  // An invalid "contactStatus" does not hide a valid "status": "contactStatus=x&status=pending"
  // gives "pending".
  const status = oneOf(statuses, given.get('contactStatus')) ?? oneOf(statuses, given.get('status'));
  if (status) query.set('contactStatus', status);
  if (returnToTasks) query.set('contactsReturn', 'tasks');
  if (given.get('ui-preview') === '1') query.set('ui-preview', '1');
  return `/messages?${query}`;
}

/** The `state` for a link to the contacts that should show one friend. */
export const seekFriend = (name: string) => ({ friend: name });

export const friendSoughtBy = (state: unknown): string => pickText(recordOrEmpty(state), 'friend');

const oneOf = <Value extends string>(values: readonly Value[], text: string | null): Value | undefined =>
  values.find((value) => value === text);
