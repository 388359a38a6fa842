import { act, renderHook } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { paymentPollMs } from '#web/shared/payment/nativePayment.ts';
import { usePayDialogCycle } from './usePayDialogCycle.ts';

test('a payment dialog counts the seconds, reads its order, and reads it once more when it is closed during a reading', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const done: string[] = [];
  let endReading = () => {};
  const controller = {
    requestQr: async () => void done.push('code'),
    refresh: () =>
      new Promise<void>((end) => {
        done.push('read');
        endReading = end;
      }),
    tick: () => {},
    hideQr: () => {
      done.push('hide');
      endReading();
    },
  };
  const expiresAt = Date.now() + 10_000;
  const { result, unmount } = renderHook(() => usePayDialogCycle({ controller, isSettled: false, expiresAt }));
  expect(result.current).toBe(10);
  await act(() => vi.advanceTimersByTimeAsync(2 * paymentPollMs));
  expect([result.current, done]).toEqual([4, ['code', 'read']]);

  unmount();
  await act(() => vi.advanceTimersByTimeAsync(3 * paymentPollMs));
  expect(done).toEqual(['code', 'read', 'hide', 'read']);
});
