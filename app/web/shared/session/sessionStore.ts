/** The one sign-in session, kept in local storage and shared by every window of the profile. */

export interface SessionAnswer {
  readonly accessToken: string;
  readonly refreshToken: string;
  readonly userId?: number | string | null;
  readonly expiresTime?: number | string | null;
}

/** Which sign-in an operation belongs to. Taken when it starts, compared when its result arrives. */
export interface SessionContext {
  readonly generation: string | null;
  readonly userId: string | null;
}

export const sessionSavedEvent = 'telvaro:session-saved';
export const sessionClearedEvent = 'telvaro:session-cleared';

export const sessionKeys = {
  accessToken: 'telvaro_access_token',
  refreshToken: 'telvaro_refresh_token',
  userId: 'telvaro_user_id',
  expiresTime: 'telvaro_expires_time',
  generation: 'telvaro_session_generation',
  refreshRequestId: 'telvaro_refresh_request_id',
  userHasLeft: 'telvaro_user_has_left',
} as const;

const valueKeys = [
  sessionKeys.accessToken,
  sessionKeys.refreshToken,
  sessionKeys.userId,
  sessionKeys.expiresTime,
  sessionKeys.refreshRequestId,
];
const deviceIdKey = 'vizid_im_device_id';
const deviceIdForm = /^[A-Za-z0-9][A-Za-z0-9._:-]{7,99}$/;
const fallbackDeviceId = 'dodozu-web-session';

export function readSessionValue(key: string): string | null {
  try {
    const value = localStorage.getItem(key)?.trim();
    return value && value !== 'undefined' && value !== 'null' ? value : null;
  } catch {
    return null;
  }
}

export const readAccessToken = () => readSessionValue(sessionKeys.accessToken);
export const readRefreshToken = () => readSessionValue(sessionKeys.refreshToken);
export const currentUserId = () => readSessionValue(sessionKeys.userId);
export const hasSession = () => readAccessToken() !== null || readRefreshToken() !== null;

export const currentSessionContext = (): SessionContext => ({
  generation: readSessionValue(sessionKeys.generation),
  userId: currentUserId(),
});

export function isSessionContextCurrent(context: SessionContext): boolean {
  const now = currentSessionContext();
  return context.generation === now.generation && context.userId === now.userId;
}

/** Remembers the current sign-in. The function that it returns tells whether that still holds. */
export function captureSession(): () => boolean {
  const context = currentSessionContext();
  return () => isSessionContextCurrent(context);
}

/** Remembers the current user. The function that it returns tells whether it is still them, though they may have signed in again. */
export function captureUser(): () => boolean {
  const userId = currentUserId();
  return () => currentUserId() === userId;
}

let stamps = 0;

export function bumpSessionGeneration(): void {
  stamps += 1;
  localStorage.setItem(sessionKeys.generation, `${Date.now()}:${stamps}:${Math.random()}`);
}

export function writeSessionValues(answer: SessionAnswer): void {
  localStorage.setItem(sessionKeys.accessToken, answer.accessToken);
  localStorage.setItem(sessionKeys.refreshToken, answer.refreshToken);
  if (answer.userId != null) localStorage.setItem(sessionKeys.userId, String(answer.userId));
  if (answer.expiresTime) localStorage.setItem(sessionKeys.expiresTime, String(answer.expiresTime));
  // This id belonged to the request that brought these tokens. Removed last: if they cannot be stored, the same request is sent again.
  localStorage.removeItem(sessionKeys.refreshRequestId);
  window.dispatchEvent(new Event(sessionSavedEvent));
}

/** A new sign-in: everything that started before it is stale from here on. */
export function saveSignInSession(answer: SessionAnswer): void {
  bumpSessionGeneration();
  localStorage.removeItem(sessionKeys.userHasLeft);
  if (answer.userId == null) localStorage.removeItem(sessionKeys.userId);
  if (!answer.expiresTime) localStorage.removeItem(sessionKeys.expiresTime);
  writeSessionValues(answer);
}

/** New tokens of the same sign-in; refused when another sign-in or another user took its place meanwhile. */
export function saveRefreshedSession(answer: SessionAnswer, context: SessionContext): boolean {
  if (!isSessionContextCurrent(context)) return false;
  if (answer.userId != null && context.userId !== null && String(answer.userId) !== context.userId) return false;
  writeSessionValues(answer);
  return true;
}

/**
 * The request id for exchanging the stored refresh token. It stays the same in every window and after a reload until the new token is
 * stored: a refresh token works once, and after a lost answer the service repeats the new one only to the same request.
 */
export function refreshRequestId(): string {
  const kept = readSessionValue(sessionKeys.refreshRequestId);
  if (kept) return kept;
  const id = newRequestId();
  try {
    localStorage.setItem(sessionKeys.refreshRequestId, id);
  } catch {
    // With a full storage the refresh still goes out, under an id that is not kept.
  }
  return id;
}

/** For a sign-in whose answer did not say who it was for. */
export function saveUserId(userId: string, context: SessionContext): void {
  if (!userId || context.userId !== null || !isSessionContextCurrent(context)) return;
  localStorage.setItem(sessionKeys.userId, userId);
  window.dispatchEvent(new Event(sessionSavedEvent));
}

/** Whether the user ended the last sign-in themselves, in whichever window. */
export const hasUserLeft = () => readSessionValue(sessionKeys.userHasLeft) !== null;

/**
 * Without a context, the user signs out. With one, a sign-in has failed: it ends only if it is still the current one, so that a late
 * failure never ends a newer one.
 */
export function clearSession(context?: SessionContext): void {
  if (context && !isSessionContextCurrent(context)) return;
  if (!context) noteUserHasLeft();
  try {
    for (const key of valueKeys) localStorage.removeItem(key);
    bumpSessionGeneration();
  } catch {
    // The listeners hear of the sign-out even when the store refuses the change.
  }
  window.dispatchEvent(new Event(sessionClearedEvent));
}

/** Stored before the tokens are removed: the other windows read it as soon as they notice that. */
function noteUserHasLeft(): void {
  try {
    localStorage.setItem(sessionKeys.userHasLeft, 'true');
  } catch {
    // With a full storage the user is signed out all the same.
  }
}

export function newRequestId(): string {
  // Plain http pages have no randomUUID.
  return crypto.randomUUID?.() ?? `${Date.now()}-${randomText(9)}`;
}

/** The id of this browser profile. Read from the store each time: another window may have written it. */
export function imDeviceId(): string {
  try {
    const stored = localStorage.getItem(deviceIdKey)?.trim() ?? '';
    if (deviceIdForm.test(stored)) return stored;
    const made = `dodozu-web-${Date.now().toString(36)}-${randomText(8)}`;
    const id = deviceIdForm.test(made) ? made : fallbackDeviceId;
    localStorage.setItem(deviceIdKey, id);
    return id;
  } catch {
    return fallbackDeviceId;
  }
}

const randomText = (length: number) =>
  Math.random()
    .toString(36)
    .slice(2, 2 + length);
