export const identityRoute = '/me/identity';

const home = '/profile';
/** Stands for this app, wherever it is served. */
const origin = 'https://app.invalid';
/** Nobody goes on working there. */
const notWorkplaces = /^\/(me\/identity|login|register)(\/|$)/;

/** The page on which somebody goes on after verifying: one of this app's own, or the personal centre. */
export function safeIdentityReturn(value: unknown): string {
  if (typeof value !== 'string' || !/^\/(?!\/)[^\\]*$/.test(value) || !URL.canParse(value, origin)) return home;
  const url = new URL(value, origin);
  // Two slashes lead to another host, also where they come about only now, as those of "/.//host".
  if (url.origin !== origin || url.pathname.startsWith('//') || notWorkplaces.test(url.pathname)) return home;
  return url.pathname + url.search + url.hash;
}
