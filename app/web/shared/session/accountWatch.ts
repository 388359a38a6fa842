import { currentUserId, hasUserLeft, readAccessToken, sessionClearedEvent, sessionKeys, sessionSavedEvent } from './sessionStore.ts';

/** Hears of every sign-in, refresh and sign-out, in this window and, through local storage, in the others. Returns its stop. */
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

/** Calls the listener when another account has signed in, or nobody is signed in any more. Returns its stop. */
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
 * Calls the listener when the user has signed out in any window, but not when a sign-in merely expires. The service accepts the access
 * token a moment longer: for as long as `keepSignInUntil` keeps it. Returns its stop.
 */
export function onSignOut(listener: (userId: string, accessToken: string) => void): () => void {
  let userId = currentUserId();
  let accessToken = readAccessToken();
  return onSessionEvent(() => {
    const leaver = userId;
    userId = currentUserId();
    // A sign-out in another window arrives here as one event for each stored value, and that of the token comes first.
    accessToken = readAccessToken() ?? accessToken;
    if (leaver && !userId && hasUserLeft()) listener(leaver, accessToken ?? '');
  });
}

/** Runs something long, such as an upload. Its signal aborts when the user signs out or leaves the app, or earlier with `signal`. */
export async function abortOnSignOut<Answer>(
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
