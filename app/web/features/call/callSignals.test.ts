import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clearSession, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { tellPeer } from './callSignals.ts';

const call = { conversationId: '5', callId: 'c1' };
const minuteMs = 60_000;

beforeEach(() => {
  vi.useFakeTimers();
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
});
afterEach(() => void vi.useRealTimers());

test('the end of a call is told again, less and less often, until the service has heard it', async () => {
  const seconds: number[] = [];
  const start = Date.now();
  const sent = serve((_call, count) => {
    seconds.push((Date.now() - start) / 1_000);
    return count <= 8 ? Promise.reject(new TypeError()) : json({ code: 0, data: {} });
  });
  await tellPeer(call, 'hangup');
  // Each try is two requests, and nobody waits for more than the first.
  expect(seconds).toEqual([0, 0]);
  await vi.advanceTimersByTimeAsync(10 * minuteMs);
  expect(seconds).toEqual([0, 0, 1, 1, 3, 3, 7, 7, 15]);
  expect(new Set(sent.map(({ headers }) => headers.get('X-Request-Id')))).toHaveLength(1);
});

test('it is told at once when the network is back', async () => {
  const sent = serve((_call, count) => (count <= 8 ? Promise.reject(new TypeError()) : json({ code: 0, data: {} })));
  await tellPeer(call, 'reject');
  await vi.advanceTimersByTimeAsync(7_000);
  expect(sent).toHaveLength(8);
  window.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(0);
  expect([sent.length, vi.getTimerCount()]).toEqual([9, 0]);
});

test.each<[string, type: string, answer: () => Response, meanwhile: () => void, requests: number]>([
  ['a refusal', 'hangup', () => json({ code: 404, msg: '通话不存在' }), () => undefined, 1],
  ['a sign-out', 'hangup', () => json({}, 503), clearSession, 2],
  ['the next sign-in', 'hangup', () => json({}, 503), () => saveSignInSession({ accessToken: 'b', refreshToken: 's', userId: '7' }), 2],
  ['what ends no call', 'media-state', () => json({}, 503), () => undefined, 2],
])('after %s nothing is told again', async (_name, type, answer, meanwhile, requests) => {
  const sent = serve(answer);
  await tellPeer(call, type);
  meanwhile();
  await vi.advanceTimersByTimeAsync(10 * minuteMs);
  expect(sent).toHaveLength(requests);
});

test('a service that stays away is left alone after some minutes', async () => {
  const sent = serve(() => json({}, 503));
  await tellPeer(call, 'failed');
  await vi.advanceTimersByTimeAsync(6 * minuteMs);
  const tries = sent.length;
  await vi.advanceTimersByTimeAsync(60 * minuteMs);
  expect([sent.length, vi.getTimerCount()]).toEqual([tries, 0]);
});
