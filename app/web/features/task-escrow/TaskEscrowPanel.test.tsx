import { render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { TaskEscrowPanel } from './TaskEscrowPanel.tsx';

const user = '7';
const taskId = '11';

/** The panel for an order of later nodes that this computer knows of. */
function openPanel(paymentState: string, cancelOnly: boolean) {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: user });
  const receipt = { actor: user, taskId, requestId: 'create-1', orderId: '21', uncertain: false, mockAttempted: false };
  localStorage.setItem(`telvaro.task-escrow-supplement.${user}.${taskId}`, JSON.stringify(receipt));
  const order = {
    id: 21,
    ownerUserId: user,
    escrowTaskId: taskId,
    businessType: 'task_scope_supplement',
    paymentState,
    orderAmount: 100,
    paySecondsLeft: 1_800,
  };
  const workflowState = cancelOnly ? 'accepted' : 'in_progress';
  const calls = serve(({ path }) => {
    const isTask = path.endsWith('/detail');
    return json({ code: 0, data: isTask ? { id: taskId, ownerUserId: user, workflowState, paymentStatus: 1 } : order });
  });
  const onPaid = vi.fn();
  render(<TaskEscrowPanel taskId={taskId} kind="supplement" cancelOnly={cancelOnly} onPaid={onPaid} />);
  return { calls, order, onPaid };
}

test('a payment for later nodes is told once, and only when it arrives here', async () => {
  const { order, onPaid } = openPanel('pending', false);
  const refresh = () => userEvent.click(screen.getByRole('button', { name: '刷新托管状态' }));
  await screen.findByRole('button', { name: '打开微信扫码付款' });
  await waitFor(() => expect(screen.getByRole('button', { name: '刷新托管状态' })).toHaveProperty('disabled', false));
  order.paymentState = 'paid';
  await refresh();
  await screen.findByText(/服务端已确认本单托管。/);
  await waitFor(() => expect(screen.getByRole('button', { name: '刷新托管状态' })).toHaveProperty('disabled', false));
  await refresh();
  expect(onPaid).toHaveBeenCalledOnce();
});

test.each([
  ['can only be cancelled', 'pending', ['刷新托管状态', '取消本托管单', '复制凭证信息']],
  ['is gone once it has ended', 'cancelled', []],
])('what is left of an order when the work is done %s', async (_name, paymentState, buttons) => {
  const { calls } = openPanel(paymentState, true);
  await waitFor(() => expect(calls.some(({ path }) => path.endsWith('/readiness'))).toBe(true));
  await waitFor(() => expect(screen.queryAllByRole('button').map(({ textContent }) => textContent)).toEqual(buttons));
});

test('an order that arrives late is found when its publisher comes back to the page', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: user });
  const receipt = { actor: user, taskId, requestId: 'create-1', orderId: '', uncertain: true, mockAttempted: false };
  localStorage.setItem(`telvaro.task-escrow.${user}.${taskId}`, JSON.stringify(receipt));
  const task = {
    id: taskId,
    ownerUserId: user,
    taskMode: 'market',
    workflowState: 'pending_escrow',
    publishReviewStatus: 2,
    reviewVerified: 1,
  };
  let order: object | null = null;
  serve(({ path }) =>
    json({ code: 0, data: path.endsWith('/detail') ? task : path.endsWith('/readiness') ? { taskId, ready: true } : order }),
  );
  render(<TaskEscrowPanel taskId={taskId} onPaid={() => {}} />);
  await screen.findByRole('button', { name: '明确重试原建单请求' });
  order = { id: 21, ownerUserId: user, escrowTaskId: taskId, paymentState: 'pending', orderAmount: 100, paySecondsLeft: 1_800 };
  window.dispatchEvent(new Event('focus'));
  await screen.findByRole('button', { name: '打开微信扫码付款' });
});
