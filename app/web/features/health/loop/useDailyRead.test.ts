import { act, renderHook } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { useDailyRead } from './useDailyRead.ts';

test('what holds for a day is read again once it is over, though nobody leaves the page', async () => {
  vi.useFakeTimers({ now: Date.parse('2027-12-31T23:57:30+08:00') });
  onTestFinished(() => void vi.useRealTimers());
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  const read = vi.fn(async () => '计划');
  renderHook(() => useDailyRead(read, ''));
  const readings: number[] = [];
  for (let minute = 0; minute < 4; minute++) {
    await act(() => vi.advanceTimersByTimeAsync(60_000));
    readings.push(read.mock.calls.length);
  }
  expect(readings).toEqual([1, 1, 2, 2]);
});
