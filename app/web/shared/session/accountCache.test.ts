import { beforeEach, expect, test, vi } from 'vitest';
import { cachedForAccount, invalidateAccountCache } from './accountCache.ts';
import { clearSession, saveSignInSession } from './sessionStore.ts';

const signIn = (userId: string) => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId });
beforeEach(() => {
  clearSession();
  signIn('7');
});

function delayedLoads() {
  const answers: ((value: string) => void)[] = [];
  const load = vi.fn(() => new Promise<string>((answer) => void answers.push(answer)));
  return { load, answer: (index: number, value: string) => answers[index]?.(value) };
}

test('callers share one load and then its answer, until it has grown old', async () => {
  vi.useFakeTimers();
  const { load, answer } = delayedLoads();
  const both = Promise.all([cachedForAccount('k', load, 5_000), cachedForAccount('k', load, 5_000)]);
  answer(0, 'one');
  expect(await both).toEqual(['one', 'one']);
  expect(await cachedForAccount('k', load, 5_000)).toBe('one');
  vi.advanceTimersByTime(5_000);
  void cachedForAccount('k', load, 5_000);
  expect(load).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});

test.each([
  ['an invalidation', () => invalidateAccountCache('unread')],
  ['another account', () => signIn('8')],
  ['a new sign-in of the same account', () => [clearSession(), signIn('7')]],
])('%s makes the next caller load anew and drops the older answer', async (_name, change) => {
  const { load, answer } = delayedLoads();
  const older = cachedForAccount('unread:count', load);
  change();
  const newer = cachedForAccount('unread:count', load);
  answer(1, 'new');
  answer(0, 'old');
  expect([await older, await newer, await cachedForAccount('unread:count', load)]).toEqual(['old', 'new', 'new']);
  expect(load).toHaveBeenCalledTimes(2);
});

test('a failed load is not kept', async () => {
  const load = vi.fn().mockRejectedValueOnce(new Error('lost')).mockResolvedValue('there');
  await expect(cachedForAccount('k2', load)).rejects.toThrow('lost');
  expect(await cachedForAccount('k2', load)).toBe('there');
});
