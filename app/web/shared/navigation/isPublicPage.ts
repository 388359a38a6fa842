/** Whether a page needs no sign-in: the capability market and single capabilities, but not a user's own lists there. */
export function isPublicPage(path: string, search: string): boolean {
  const view = new URLSearchParams(search).get('view');
  return /^\/capabilities\/\d+\/?$/.test(path) || (/^\/capabilities\/?$/.test(path) && view !== 'mine' && view !== 'appointments');
}
