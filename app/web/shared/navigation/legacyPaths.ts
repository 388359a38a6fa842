import { contactsProjectsUrl } from './contactsView.ts';

const movedPaths: Readonly<Record<string, string>> = {
  '/wallet': '/profile/wallet',
  '/me/wallet': '/profile/wallet',
  '/me/todos': '/profile/todos',
  '/me/edit': '/profile/edit',
  '/me/notifications': '/notifications',
};

/** Where an address of an earlier version leads now; null for any other address. */
export function legacyRedirectTarget(address: string, search = ''): string | null {
  const path = address.replace(/\/+$/, '');
  const query = new URLSearchParams(search);
  if (path === '/task-invitations') return contactsProjectsUrl(search);
  if (path === '/tasks' && query.get('view') === 'invitations') return contactsProjectsUrl(search, true);
  const target = movedPaths[path];
  if (!target) return null;
  return query.get('ui-preview') === '1' ? `${target}?ui-preview=1` : target;
}

/** Task pages were once addressed by a query value. */
export function legacyTaskDetailPath(search = ''): string {
  const query = new URLSearchParams(search);
  const id = query.get('id')?.trim() ?? '';
  if (!/^[1-9]\d*$/.test(id)) return '/tasks';
  query.delete('id');
  return query.size > 0 ? `/tasks/${id}?${query}` : `/tasks/${id}`;
}
