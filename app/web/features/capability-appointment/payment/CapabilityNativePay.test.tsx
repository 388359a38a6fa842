import { act, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { paymentPollMs } from '#web/shared/payment/nativePayment.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { CapabilityNativePayPanel } from './CapabilityNativePay.tsx';
import { useCapabilityNativePay } from './useCapabilityNativePay.ts';

const onPaid = vi.fn();
const onClosed = vi.fn();
afterEach(vi.clearAllMocks);

function Payment({ orderId }: { readonly orderId: string }) {
  const payment = useCapabilityNativePay({ orderId, appointmentId: '5', onPaid, onClosed });
  return <CapabilityNativePayPanel price="¥600" payment={payment} fallbackHint="预约已保留" />;
}

const readiness = { mockPaidEnabled: true, missingItems: ['商户号', '证书'] };
const answerTo = (answers: Record<string, () => Response | Promise<Response>>) =>
  serve(({ path }: Call) => {
    const [, answer] = Object.entries(answers).find(([end]) => path.endsWith(end)) ?? [];
    return answer?.() ?? json({ code: 0, data: path.endsWith('/readiness') ? readiness : {} });
  });

test('a late code for an earlier order is not shown for the next one, and each is asked for once', async () => {
  let answerFirst = (_answer: Response) => {};
  const calls = answerTo({
    'order/1/pay-params': () =>
      new Promise((answer) => {
        answerFirst = answer;
      }),
    'order/2/pay-params': () => json({ code: 500, msg: '缺少商户号' }),
  });
  const view = render(<Payment orderId="1" />);
  await screen.findByText('正在向微信换取扫码串…');
  view.rerender(<Payment orderId="2" />);
  view.rerender(<Payment orderId="2" />);
  await screen.findByText('缺少商户号');
  // The message names one of them already.
  expect(screen.queryByText(/证书/)).toBeNull();
  await act(async () => answerFirst(json({ code: 0, data: { code_url: 'weixin://1' } })));
  expect(screen.queryByRole('img')).toBeNull();
  expect(calls.filter(({ path }) => path.endsWith('/pay-params')).map(({ path }) => path.at(-12))).toEqual(['1', '2']);
});

test.each([
  [{ status: 'pending_payment', paymentStatus: 1 }, onPaid, []],
  [{ status: 'Confirmed' }, onPaid, []],
  [{ status: 'refunded' }, onClosed, ['refunded']],
])('an appointment that reads %j ends the payment', async (appointment, told, words) => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  answerTo({
    '/pay-params': () => json({ code: 0, data: { code_url: 'weixin://1' } }),
    '/appointment/5': () => json({ code: 0, data: appointment }),
  });
  const view = render(<Payment orderId="1" />);
  await screen.findByRole('img', { name: '微信支付二维码' });
  act(() => void vi.advanceTimersByTime(paymentPollMs));
  await waitFor(() => expect(view.container.textContent).toBe(''));
  expect(told).toHaveBeenCalledExactlyOnceWith(...words);
});

test('the test payment counts at once, and says why it failed', async () => {
  let tries = 0;
  answerTo({
    '/mock-paid': () => {
      tries += 1;
      return json(tries === 1 ? { code: 400, msg: '支付单已关闭' } : { code: 0 });
    },
  });
  const view = render(<Payment orderId="1" />);
  await screen.findByText('缺少的商户配置：商户号、证书');
  await userEvent.click(await screen.findByRole('button', { name: '模拟支付成功' }));
  await screen.findByText('支付单已关闭');
  await userEvent.click(screen.getByRole('button', { name: '模拟支付成功' }));
  await waitFor(() => expect(view.container.textContent).toBe(''));
  expect(onPaid).toHaveBeenCalledOnce();
});
