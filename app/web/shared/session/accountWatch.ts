import { currentUserId, hasUserLeft, readAccessToken, sessionClearedEvent, sessionKeys, sessionSavedEvent } from './sessionStore.ts';

/** Hears of every sign-in, refresh and sign-out, in this window and, by the store, in the others. Returns its stop. */
export function onSessionEvent(listener: (event: Event) => void): () => void {
  const names = [sessionSavedEvent, sessionClearedEvent, 'storage'];
  for (const name of names) window.addEventListener(name, listener);
  return () => {
    for (const name of names) window.removeEventListener(name, listener);
  };
}

export interface AccountChangeOptions {
  /** Also call for each sign-out, though the same user signs in again. */
  readonly everyClear?: boolean;
  /** Also call when another window removes the access token. */
  readonly tokenRemoval?: boolean;
}

/** Calls the listener when another account, or none, has taken the window. Returns its stop. */
export function onAccountChange(listener: () => void, { everyClear = false, tokenRemoval = false }: AccountChangeOptions = {}): () => void {
  let known = currentUserId();
  return onSessionEvent((event) => {
    const now = currentUserId();
    const cleared = everyClear && event.type === sessionClearedEvent;
    const tokenRemoved = tokenRemoval && event instanceof StorageEvent && event.key === sessionKeys.accessToken && event.newValue === null;
    if (now === known && !cleared && !tokenRemoved) return;
    known = now;
    listener();
  });
}

/**
 * Calls the listener when the user has signed out, in whichever window, and not when a sign-in has only expired. The service knows their
 * access token for a moment longer (`holdSignIn`). Returns its stop.
 */
export function onSignOut(listener: (userId: string, accessToken: string) => void): () => void {
  let userId = currentUserId();
  let accessToken = readAccessToken();
  return onSessionEvent(() => {
    const leaver = userId;
    userId = currentUserId();
    // Another window's sign-out is heard of value by value, and the token goes first.
    accessToken = readAccessToken() ?? accessToken;
    if (leaver && !userId && hasUserLeft()) listener(leaver, accessToken ?? '');
  });
}

/** Runs what may take minutes and is of no use to the next account or page. Its signal ends with its user's stay, or earlier with `signal`. */
export async function untilUserLeaves<Answer>(
  signal: AbortSignal | undefined,
  run: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
  const leaving = new AbortController();
  const leave = () => leaving.abort();
  const stopWatching = onAccountChange(leave, { everyClear: true });
  window.addEventListener('pagehide', leave);
  try {
    return await run(signal ? AbortSignal.any([signal, leaving.signal]) : leaving.signal);
  } finally {
    stopWatching();
    window.removeEventListener('pagehide', leave);
  }
}
