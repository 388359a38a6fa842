/**
 * Paths are compared whole, so neither "/tasks/12" nor "/tasks/" counts as a list.
 */
const listPaths = new Set([
  '/tasks',
  '/capabilities',
  '/agents',
  '/community',
  '/appointments',
  '/agents/connections',
  '/agents/integrations',
  '/profile/todos',
  '/profile/wallet',
  '/notifications',
  '/me/data-rights',
  '/me/appeals',
  '/me/invite',
  '/me/practice',
  '/me/pushes',
  '/health/devices',
  '/health/plan',
  '/health/checkin',
  '/health/reports',
  '/health/emergency-contacts',
  '/health/plaza',
]);

/** Whether a page is a list of things to pick from. */
export function isListPage(path: string, search: string): boolean {
  // This page alone is judged by its view: it is a list unless the view is "new" or
  // "certification", so also when no view is given.
  if (path !== '/cloud-fde') return listPaths.has(path);
  const view = new URLSearchParams(search).get('view');
  return view !== 'new' && view !== 'certification';
}
