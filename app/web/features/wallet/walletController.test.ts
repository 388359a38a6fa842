import { expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { tryLookAlikes } from '#web/testLookAlikes.ts';
import { json, serve } from '#web/testService.ts';
import { toWithdrawal } from './walletApi.ts';
import { createWalletController } from './walletController.ts';
import { createWithdrawal } from './withdrawalCommand.ts';

const refusal = () => json({ code: 409, msg: '提现已进入审核，不能取消' });
function loss(): Response {
  throw new TypeError();
}

test.each([
  ['was cancelled, though nobody heard of it', loss, 'cancelled_released', false],
  ['was cancelled in another window before', refusal, 'cancelled_released', false],
  ['has passed the first review before', refusal, 'awaiting_second_review', true],
  ['has passed the first review before the request was lost', loss, 'awaiting_second_review', true],
])('a withdrawal that %s is told as what it is', async (_name, answer, workflowState, isFault) => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  const row = { id: 31, withdrawAmount: 50, workflowState: 'pending_first_review' };
  serve(({ method }) => {
    if (method === 'GET') return json({ code: 0, data: { list: [row], total: 1 } });
    row.workflowState = workflowState;
    return answer();
  });
  const controller = createWalletController();
  await controller.refresh();
  await controller.cancel(toWithdrawal(row));
  expect(controller.getState().data?.withdrawals.list[0]?.workflowState).toBe(workflowState);
  expect(controller.getState().outcome !== undefined).toBe(isFault);
});

test('a withdrawal of another amount, or of an earlier day, is not the one whose answer was lost', () =>
  tryLookAlikes({
    made: { id: 31, withdrawAmount: '50.00' },
    answer: (row) => ({ list: row ? [row] : [] }),
    write: () => createWithdrawal(async () => undefined).make({ amount: '50.00' }),
  }));

test('while the page looks what became of a withdrawal, its buttons stay free', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  serve(({ method }) => (method === 'GET' ? json({ code: 0, data: { list: [], total: 0 } }) : loss()));
  const controller = createWalletController();
  await controller.withdrawal.make({ amount: '50.00' });
  const look = controller.refresh();
  expect(controller.withdrawal.getState()).toMatchObject({ busy: false, held: { wanted: { amount: '50.00' } } });
  await look;
});
