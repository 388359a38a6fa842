import { expect, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { refreshAccessToken } from './tokenRefresh.ts';

test('other windows wait until the new tokens have reached them', async () => {
  vi.useFakeTimers();
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  vi.stubGlobal('fetch', async () => new Response('{"code":0,"data":{"accessToken":"a2","refreshToken":"r2"}}'));
  let held = false;
  const request = async (_name: string, _options: object, turn: () => Promise<void>) => {
    held = true;
    await turn();
    held = false;
  };
  vi.stubGlobal('navigator', { locks: { request } });

  expect([await refreshAccessToken(), held]).toEqual(['a2', true]);
  await vi.advanceTimersByTimeAsync(100);
  expect(held).toBe(false);
  vi.unstubAllGlobals();
  vi.useRealTimers();
});
