import { describe, expect, test, vi } from 'vitest';
import {
  clearSession,
  currentSessionContext,
  currentUserId,
  hasSession,
  imDeviceId,
  isSessionContextCurrent,
  readAccessToken,
  readSessionValue,
  saveRefreshedSession,
  saveSignInSession,
  sessionClearedEvent,
  sessionKeys,
} from './sessionStore.ts';

const answer = (userId: string | undefined, token = 'a1') => ({ accessToken: token, refreshToken: `r-${token}`, userId });

describe('the session', () => {
  test.each(['undefined', 'null', '   ', ''])('reads the stored text %j as absent', (text) => {
    localStorage.setItem(sessionKeys.accessToken, text);
    expect(readSessionValue(sessionKeys.accessToken)).toBeNull();
    expect(hasSession()).toBe(false);
  });

  test('keeps its context through a refresh and loses it at the next sign-in', () => {
    saveSignInSession({ ...answer('9007199254740993123'), expiresTime: 5 });
    const context = currentSessionContext();
    expect(saveRefreshedSession(answer(undefined, 'a2'), context)).toBe(true);
    expect(readAccessToken()).toBe('a2');
    expect(isSessionContextCurrent(context)).toBe(true);

    saveSignInSession(answer(undefined, 'a3'));
    expect(isSessionContextCurrent(context)).toBe(false);
    expect(currentUserId()).toBeNull();
    expect(localStorage.getItem(sessionKeys.expiresTime)).toBeNull();
  });

  test('refuses refreshed tokens of another user or of an older sign-in', () => {
    saveSignInSession(answer('7'));
    const context = currentSessionContext();
    expect(saveRefreshedSession(answer('8', 'x'), context)).toBe(false);
    saveSignInSession(answer('7', 'a2'));
    expect(saveRefreshedSession(answer('7', 'x'), context)).toBe(false);
    expect(readAccessToken()).toBe('a2');
  });

  test('is not ended by the failure of an older sign-in', () => {
    const cleared = vi.fn();
    window.addEventListener(sessionClearedEvent, cleared, { once: true });
    saveSignInSession(answer('7'));
    const old = currentSessionContext();
    saveSignInSession(answer('7', 'a2'));
    clearSession(old);
    expect([hasSession(), cleared.mock.calls.length]).toEqual([true, 0]);
    clearSession(currentSessionContext());
    expect([hasSession(), cleared.mock.calls.length]).toEqual([false, 1]);
  });

  test('tells every window why it has ended, as soon as its tokens are gone', async () => {
    vi.resetModules();
    const other = await import('./sessionStore.ts');
    const told: boolean[] = [];
    const remove = Storage.prototype.removeItem;
    vi.spyOn(Storage.prototype, 'removeItem').mockImplementation(function removeAndLook(this: Storage, key) {
      const wasSignedIn = other.hasSession();
      remove.call(this, key);
      if (wasSignedIn && !other.hasSession()) told.push(other.hasUserLeft());
    });
    saveSignInSession(answer('7'));
    clearSession();
    saveSignInSession(answer('7'));
    clearSession(currentSessionContext());
    expect(told).toEqual([true, false]);
  });

  test('reads as signed out, and still tells of a sign-out, when the store fails', () => {
    const cleared = vi.fn();
    window.addEventListener(sessionClearedEvent, cleared, { once: true });
    for (const method of ['getItem', 'setItem', 'removeItem'] as const)
      vi.spyOn(Storage.prototype, method).mockImplementation(() => {
        throw new Error('refused');
      });
    expect([imDeviceId(), currentSessionContext()]).toEqual(['dodozu-web-session', { generation: null, userId: null }]);
    clearSession();
    expect(cleared).toHaveBeenCalledOnce();
  });
});

test.each(['1234567', '-12345678'])('a stored device id %j without the right form is replaced', (stored) => {
  localStorage.setItem('vizid_im_device_id', stored);
  const id = imDeviceId();
  expect(id).toMatch(/^dodozu-web-/);
  expect(imDeviceId()).toBe(id);
});
