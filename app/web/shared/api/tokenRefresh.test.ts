import * as fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { hasSession, readAccessToken, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { refreshAccessToken } from './tokenRefresh.ts';

beforeEach(() => {
  vi.useFakeTimers();
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('other windows wait until the new tokens have reached them', async () => {
  serve(() => json({ code: 0, data: { accessToken: 'a2', refreshToken: 'r2' } }));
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
});

/** A window of the same profile has modules of its own, and shares the store. */
async function openWindow() {
  vi.resetModules();
  return (await import('./httpClient.ts')).httpClient;
}

const moment = fc.integer({ min: 0, max: 1_000 });
const read = fc.record({ window: fc.nat(1), after: moment });

test('two windows that nothing keeps apart renew one sign-in without ever losing it', async () => {
  const windows = [await openWindow(), await openWindow()];
  await fc.assert(
    fc.asyncProperty(fc.array(read, { minLength: 2, maxLength: 6 }), fc.infiniteStream(moment), async (reads, delays) => {
      const wait = () => new Promise((end) => setTimeout(end, Number(delays.next().value)));
      saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
      // The first access token has expired, and each refresh token serves once.
      let valid = 1;
      serve(async ({ path, headers, body }) => {
        await wait();
        let answer: object = { code: 401, msg: '登录已过期' };
        if (!path.endsWith('/refresh')) {
          if (valid > 1 && headers.get('Authorization') === `Bearer a${valid}`) answer = { code: 0, data: 'there' };
        } else if (JSON.parse(body).refreshToken === `r${valid}`) {
          valid += 1;
          answer = { code: 0, data: { accessToken: `a${valid}`, refreshToken: `r${valid}` } };
        }
        await wait();
        return json(answer);
      });
      const answers = reads.map(async ({ window, after }) => {
        await new Promise((end) => setTimeout(end, after));
        return windows[window]?.get('/anything');
      });
      const outcome = Promise.allSettled(answers);
      await vi.advanceTimersByTimeAsync(60_000);
      expect(await outcome).toEqual(reads.map(() => ({ status: 'fulfilled', value: 'there' })));
      expect([hasSession(), readAccessToken()]).toEqual([true, `a${valid}`]);
    }),
    { numRuns: 200 },
  );
});

test('a renewal that brings no further one ends the sign-in', async () => {
  const { httpClient } = await import('./httpClient.ts');
  serve(({ path }) => json(path.endsWith('/refresh') ? { code: 0, data: { accessToken: 'a2' } } : { code: 401, msg: '登录已过期' }));
  const reading = expect(httpClient.get('/anything')).rejects.toThrow('登录刷新失败');
  await vi.advanceTimersByTimeAsync(5_000);
  await reading;
  expect(hasSession()).toBe(false);
});
