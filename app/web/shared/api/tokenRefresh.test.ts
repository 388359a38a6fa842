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

test.each([
  ['', false],
  [', though answers are lost', true],
])('two windows that nothing keeps apart renew one sign-in without ever losing it%s', async (_case, losesAnswers) => {
  const windows = [await openWindow(), await openWindow()];
  const readAnything = (window: number) => windows[window]?.get('/anything');
  await fc.assert(
    fc.asyncProperty(
      fc.array(read, { minLength: 2, maxLength: 6 }),
      fc.infiniteStream(moment),
      fc.infiniteStream(fc.boolean()),
      async (reads, delays, losses) => {
        const wait = () => new Promise((end) => setTimeout(end, Number(delays.next().value)));
        saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
        let newest = 1;
        let firstValid = 1;
        let isCalm = true;
        /** Each refresh token serves one request, which is answered the same way however often it comes. */
        const spentBy = new Map<string | null, string>();
        const renew = (requestId: string | null, refreshToken: string) => {
          if (refreshToken === `r${newest}` && !spentBy.has(requestId)) {
            spentBy.set(requestId, refreshToken);
            newest += 1;
          }
          const next = Number(refreshToken.slice(1)) + 1;
          const isKnown = spentBy.get(requestId) === refreshToken;
          return isKnown ? { code: 0, data: { accessToken: `a${next}`, refreshToken: `r${next}` } } : { code: 401, msg: '登录已过期' };
        };
        serve(async ({ path, headers, body }) => {
          await wait();
          const isValid = newest >= firstValid && headers.get('Authorization') === `Bearer a${newest}`;
          const answer = path.endsWith('/refresh')
            ? renew(headers.get('X-Request-Id'), JSON.parse(body).refreshToken)
            : isValid
              ? { code: 0, data: 'there' }
              : { code: 401, msg: '登录已过期' };
          await wait();
          if (!isCalm && losses.next().value) throw new TypeError('Failed to fetch');
          return json(answer);
        });

        for (const _expiry of [1, 2]) {
          firstValid = newest + 1;
          isCalm = !losesAnswers;
          const answers = reads.map(async ({ window, after }) => {
            await new Promise((end) => setTimeout(end, after));
            return readAnything(window);
          });
          const outcome = Promise.allSettled(answers);
          await vi.advanceTimersByTimeAsync(60_000);
          if (isCalm) expect(await outcome).toEqual(reads.map(() => ({ status: 'fulfilled', value: 'there' })));
          await outcome;

          isCalm = true;
          const later = Promise.all([readAnything(0), readAnything(1)]);
          await vi.advanceTimersByTimeAsync(60_000);
          expect([await later, hasSession(), readAccessToken()]).toEqual([['there', 'there'], true, `a${newest}`]);
        }
      },
    ),
    { numRuns: 200 },
  );
});

test('tokens whose answer was lost so long ago that they have run out are renewed in turn', async () => {
  const { httpClient } = await import('./httpClient.ts');
  const renewals = new Set<string | null>();
  let isLost = true;
  serve(({ path, headers }) => {
    if (!path.endsWith('/refresh'))
      return json(headers.get('Authorization') === 'Bearer a3' ? { code: 0, data: 'there' } : { code: 401, msg: '登录已过期' });
    renewals.add(headers.get('X-Request-Id'));
    if (isLost) throw new TypeError('Failed to fetch');
    return json({ code: 0, data: { accessToken: `a${renewals.size + 1}`, refreshToken: `r${renewals.size + 1}` } });
  });
  await expect(httpClient.get('/anything')).rejects.toThrow();
  isLost = false;
  expect(await httpClient.get('/anything')).toBe('there');
});

test('a renewal that brings no further one ends the sign-in', async () => {
  const { httpClient } = await import('./httpClient.ts');
  serve(({ path }) => json(path.endsWith('/refresh') ? { code: 0, data: { accessToken: 'a2' } } : { code: 401, msg: '登录已过期' }));
  const reading = expect(httpClient.get('/anything')).rejects.toThrow('登录刷新失败');
  await vi.advanceTimersByTimeAsync(5_000);
  await reading;
  expect(hasSession()).toBe(false);
});
