/** Visitors may look at the capability market and at single capabilities, not at a user's own lists in it. */
export function isPublicPage(path: string, search: string): boolean {
  const view = new URLSearchParams(search).get('view');
  return /^\/capabilities\/\d+\/?$/.test(path) || (/^\/capabilities\/?$/.test(path) && view !== 'mine' && view !== 'appointments');
}
