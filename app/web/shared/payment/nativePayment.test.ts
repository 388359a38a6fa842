import { expect, onTestFinished, test, vi } from 'vitest';
import { nativePayCodeUrl } from './nativePayCode.ts';
import { createNativePayment, paymentPollMs } from './nativePayment.ts';

const texts = { failed: '拉起失败', withoutCode: '没有扫码串' };

function openPayment(keepsCode: boolean) {
  vi.useFakeTimers();
  const order: { outcome?: 'paid' | 'cancelled' } = {};
  const requestCode = vi.fn(async () => ({ code: 'weixin://1' }));
  const readOutcome = vi.fn(async () => order.outcome);
  const payment = createNativePayment({ requestCode, readOutcome, keepsCode, texts });
  const leave = payment.subscribe(() => {});
  onTestFinished(() => {
    leave();
    vi.useRealTimers();
  });
  return { payment, order, requestCode, readOutcome };
}

test('an order that is paid by an old code ends, though a new one is on its way', async () => {
  const { payment, order, requestCode, readOutcome } = openPayment(false);
  await payment.requestCode();
  expect(payment.getState()).toMatchObject({ code: 'weixin://1', isAsking: false });

  requestCode.mockReturnValue(new Promise(() => {}));
  void payment.requestCode();
  order.outcome = 'paid';
  await vi.advanceTimersByTimeAsync(paymentPollMs);
  expect(payment.getState().outcome).toBe('paid');

  order.outcome = 'cancelled';
  await vi.advanceTimersByTimeAsync(3 * paymentPollMs);
  expect([payment.getState().outcome, readOutcome.mock.calls.length]).toEqual(['paid', 1]);
});

test.each([
  [true, 'weixin://1'],
  [false, ''],
])('a new code that cannot be had leaves the old one: %s', async (keepsCode, code) => {
  const { payment, order, requestCode } = openPayment(keepsCode);
  await payment.requestCode();
  requestCode.mockRejectedValueOnce(new Error('网络中断'));
  await payment.requestCode();
  expect(payment.getState()).toMatchObject({ code, error: '网络中断', isAsking: false });
  requestCode.mockResolvedValueOnce({ code: '' });
  await payment.requestCode();
  expect(payment.getState()).toMatchObject({ code, error: texts.withoutCode });

  order.outcome = 'paid';
  await vi.advanceTimersByTimeAsync(paymentPollMs);
  expect(payment.getState().outcome).toBe('paid');
});

test('a code is drawn only when there is one that fits', () => {
  const answers = [{ code_url: 'weixin://1' }, { codeUrl: ' weixin://2 ' }, { code_url: '码'.repeat(1_000) }, {}, null];
  expect(answers.map(nativePayCodeUrl)).toEqual(['weixin://1', 'weixin://2', '', '', '']);
});
