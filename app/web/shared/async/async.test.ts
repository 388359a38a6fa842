import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { useLatestRead } from './latestRequest.ts';
import { pollWhileVisible } from './pollWhileVisible.ts';

function answersByHand() {
  const waiting = new Map<string, { ok: (value: string) => void; fail: (reason: Error) => void; signal: AbortSignal }>();
  const read = (key: string) => (signal: AbortSignal) => new Promise<string>((ok, fail) => void waiting.set(key, { ok, fail, signal }));
  return { waiting, read };
}

test('only the newest read counts, whatever order the answers come in', async () => {
  const { waiting, read } = answersByHand();
  const { result, rerender } = renderHook(({ key }) => useLatestRead(read(key), [key], { fallback: '读取失败', keepOld: true }), {
    initialProps: { key: 'a' },
  });
  rerender({ key: 'b' });
  expect(waiting.get('a')?.signal.aborted).toBe(true);
  await act(async () => waiting.get('b')?.ok('of b'));
  await act(async () => waiting.get('a')?.ok('of a'));
  expect(result.current).toMatchObject({ data: 'of b', loading: false, error: '' });

  act(() => result.current.reload());
  await act(async () => waiting.get('b')?.fail(new Error('')));
  expect(result.current).toMatchObject({ data: 'of b', loading: false, error: '读取失败' });
});

test('a read does not reach the next account', async () => {
  const { waiting, read } = answersByHand();
  const { result } = renderHook(() => useLatestRead(read('a'), [], { fallback: '' }));
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: 8 });
  await act(async () => waiting.get('a')?.ok('secret'));
  expect(result.current.data).toBeUndefined();
});

test('polling waits for a slow tick, rests while the page is hidden and catches up when it is seen again', async () => {
  vi.useFakeTimers();
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('visible');
  const ends: (() => void)[] = [];
  const tick = vi.fn(() => new Promise<void>((end) => void ends.push(end)));
  const stop = pollWhileVisible({ everyMs: 1_000, tick });
  await vi.advanceTimersByTimeAsync(3_000);
  expect(tick).toHaveBeenCalledTimes(1);
  ends[0]?.();
  visibility.mockReturnValue('hidden');
  await vi.advanceTimersByTimeAsync(3_000);
  expect(tick).toHaveBeenCalledTimes(1);
  visibility.mockReturnValue('visible');
  document.dispatchEvent(new Event('visibilitychange'));
  expect(tick).toHaveBeenCalledTimes(2);
  ends[1]?.();
  stop();
  await vi.advanceTimersByTimeAsync(3_000);
  expect(tick).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});
