import { beforeEach, expect, test, vi } from 'vitest';
import { clearSession, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { callApi, callRequestId } from './callApi.ts';
import { hangUpFor } from './callSignals.ts';

const signIn = (userId: string) => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId });
const hangup = { type: 'hangup', conversationId: '5', callId: '6' };

beforeEach(() => signIn('7'));

test.each([
  ['a failing service', () => json({ code: 502 }, 502), 2],
  ['a lost answer', () => Promise.reject(new TypeError()), 2],
  ['a refusal', () => json({ code: 409, msg: '通话已结束' }), 1],
  ["one of the service's own reasons", () => json({ code: 1_014_000_003, msg: '对方正在通话' }), 1],
])('after %s a signal is sent %#', async (_name, answer, times) => {
  const calls = serve(answer);
  await expect(callApi.sendSignal(hangup, callRequestId('hangup'))).rejects.toThrow();
  expect(calls).toHaveLength(times);
  expect(new Set(calls.map(({ headers }) => headers.get('X-Request-Id')))).toHaveLength(1);
});

test('the repeat of a signal gives the answer, but never speaks for another user', async () => {
  serve((_call, count) => (count === 1 ? json({}, 503) : json({ code: 0, data: { callId: '6' } })));
  expect(await callApi.sendSignal(hangup, 'call-1')).toEqual({ callId: '6' });

  const calls = serve(() => json({}, 503));
  const sending = callApi.sendSignal(hangup, 'call-2');
  signIn('8');
  await expect(sending).rejects.toThrow();
  expect(calls).toHaveLength(1);
});

test('whoever signs out is heard hanging up as soon as the network allows, though somebody else has signed in', async () => {
  const calls = serve((_call, count) => (count < 4 ? Promise.reject(new TypeError()) : json({ code: 0 })));
  clearSession();
  const first = hangUpFor('a', hangup);
  signIn('8');
  await first;
  expect(calls).toHaveLength(2);
  for (const _ of [1, 2]) {
    window.dispatchEvent(new Event('online'));
    await vi.waitFor(() => expect(calls).toHaveLength(4));
    await new Promise((resolve) => setTimeout(resolve));
  }
  expect(new Set(calls.map(({ headers }) => `${headers.get('Authorization')} ${headers.get('X-Request-Id')}`))).toHaveLength(1);
  expect(calls[0]?.headers.get('Authorization')).toBe('Bearer a');
});
