/** The product's own URL scheme. It opens one of the window app's main pages and does nothing else. */
import { parseUrl } from './serviceOrigin.ts';

export const SCHEME = 'telvaro';
export const ROUTES: readonly string[] = ['/messages', '/tasks', '/capabilities', '/agents', '/community', '/profile'];

const longestUrl = 2048;

export function protocolRoute(value: unknown): string | undefined {
  if (typeof value !== 'string' || value.length > longestUrl || hasForbiddenCharacter(value)) return undefined;
  const url = parseUrl(value);
  if (!url || url.protocol !== `${SCHEME}:` || url.host !== 'open') return undefined;
  if (url.username || url.password || url.search || url.hash) return undefined;
  const route = url.pathname === '' || url.pathname === '/' ? '/messages' : url.pathname;
  return ROUTES.includes(route) ? route : undefined;
}

export function protocolRouteFromArgv(commandLine: readonly string[]): string | undefined {
  for (const argument of commandLine) {
    const route = protocolRoute(argument);
    if (route) return route;
  }
  return undefined;
}

const hasForbiddenCharacter = (text: string) => [...text].some((character) => character <= ' ' || character === '\\');
