import { renderHook } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { useAccountGate } from './accountGate.ts';
import { clearSession, saveSignInSession } from './sessionStore.ts';

const signIn = (userId: string) => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId });
beforeEach(() => signIn('7'));

test('a gate shuts for good when another account takes the window', () => {
  const onSwitch = vi.fn();
  const { result } = renderHook(() => useAccountGate(onSwitch));
  const gate = result.current;
  const epoch = gate.capture();
  window.dispatchEvent(new StorageEvent('storage', { key: 'appearance' }));
  expect([gate.current(), gate.current(epoch), onSwitch.mock.calls.length]).toEqual([true, true, 0]);

  clearSession();
  expect([gate.current(), gate.current(epoch), onSwitch.mock.calls.length]).toEqual([false, false, 1]);
  signIn('7');
  expect([gate.current(), gate.current(gate.capture()), onSwitch.mock.calls.length]).toEqual([false, false, 1]);
});

test('a gate is shut after its page is gone, and for somebody who was not signed in', () => {
  const { result, unmount } = renderHook(() => useAccountGate(() => undefined));
  const epoch = result.current.capture();
  unmount();
  expect([result.current.current(), result.current.current(epoch)]).toEqual([false, false]);

  clearSession();
  const onSwitch = vi.fn();
  const anonymous = renderHook(() => useAccountGate(onSwitch)).result.current;
  expect(anonymous.current()).toBe(false);
  signIn('8');
  expect([anonymous.current(), onSwitch.mock.calls.length]).toEqual([false, 1]);
});
