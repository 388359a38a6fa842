import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { currentUserId, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { useLatestRead } from './latestRequest.ts';
import { pause } from './pause.ts';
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
  expect(result.current).toMatchObject({ data: 'of b', isReading: false, error: '' });

  act(() => result.current.refresh());
  await act(async () => waiting.get('b')?.fail(new Error('')));
  expect(result.current).toMatchObject({ data: 'of b', isReading: false, error: '读取失败' });

  act(() => void window.dispatchEvent(new Event('online')));
  await act(async () => waiting.get('b')?.ok('now of b'));
  expect(result.current).toMatchObject({ data: 'now of b', isReading: false, error: '' });
});

test('what was read for one key or account is not shown for the next, not even for one drawing', async () => {
  const { waiting, read } = answersByHand();
  const drawn: unknown[] = [];
  const draw = ({ key }: { key: string }) => {
    const { data, isReading, error } = useLatestRead(read(key), [key], { fallback: '' });
    drawn.push([key, currentUserId(), data ?? error, isReading]);
  };
  const signIn = (userId: number) => act(() => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId }));
  signIn(7);
  const { rerender } = renderHook(draw, { initialProps: { key: 'a' } });
  await act(async () => waiting.get('a')?.ok('a of 7'));
  rerender({ key: 'b' });
  await act(async () => waiting.get('b')?.fail(new Error('b is lost')));
  rerender({ key: 'a' });
  const late = waiting.get('a');
  signIn(8);
  await act(async () => late?.ok('a of 7'));
  await act(async () => waiting.get('a')?.ok('a of 8'));
  expect(drawn).toEqual([
    ['a', '7', '', true],
    ['a', '7', 'a of 7', false],
    ['b', '7', '', true],
    ['b', '7', 'b is lost', false],
    ['a', '7', '', true],
    ['a', '8', '', true],
    ['a', '8', 'a of 8', false],
  ]);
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

test('the click that brings the window to the front reaches its button before anything is read', async () => {
  vi.useFakeTimers();
  const tick = vi.fn();
  const stop = pollWhileVisible({ tick, onFocus: true });
  window.dispatchEvent(new Event('focus'));
  window.dispatchEvent(new Event('pointerdown'));
  await vi.advanceTimersByTimeAsync(3_000);
  expect(tick).not.toHaveBeenCalled();
  window.dispatchEvent(new Event('pointerup'));
  expect(tick).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(tick).toHaveBeenCalledTimes(1);
  stop();
  vi.useRealTimers();
});

test('a wait ends with its signal, also with one that has aborted before', async () => {
  vi.useFakeTimers();
  const ending = new AbortController();
  const waiting = pause(60_000, ending.signal);
  ending.abort();
  await waiting;
  await pause(60_000, ending.signal);
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});
