import { keptControllers } from '#web/shared/commands/keptControllers.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { type WalletWithdrawal, walletApi } from './walletApi.ts';
import { createWithdrawal } from './withdrawalCommand.ts';

export type Wallet = Awaited<ReturnType<typeof readWallet>>;
export type WalletController = ReturnType<typeof createWalletController>;

interface PageNumbers {
  readonly withdrawals: number;
  readonly ledger: number;
}

export const rowsPerPage = 10;

async function readWallet(pageNo: PageNumbers) {
  const [summary, withdrawals, ledger] = await Promise.all([
    walletApi.summary(),
    walletApi.withdrawPage(pageNo.withdrawals, rowsPerPage),
    walletApi.ledgerPage(pageNo.ledger, rowsPerPage),
  ]);
  return { summary, withdrawals, ledger, pageNo };
}

/** The user's wallet, and what moves its withdrawals on. */
export function createWalletController() {
  let wanted: PageNumbers = { withdrawals: 1, ledger: 1 };
  const controller = createRecordController({ read: () => readWallet(wanted), fallback: '钱包读取失败' });
  const { getState, subscribe, perform, clearOutcome } = controller;
  const withdrawal = createWithdrawal(controller.refresh);
  const isBusy = () => getState().busy !== '' || withdrawal.getState().busy;

  return {
    getState,
    subscribe,
    clearOutcome,
    withdrawal,
    /** Reads all again, and looks what became of a withdrawal whose outcome is open. */
    async refresh() {
      if (withdrawal.getState().held) await withdrawal.lookUnasked();
      else await controller.refresh();
    },
    turnTo(pageNo: Partial<PageNumbers>) {
      wanted = { ...wanted, ...pageNo };
      return controller.refresh();
    },
    /** Lets the service ask WeChat how far the payout is. */
    async sync({ id, amount }: WalletWithdrawal) {
      if (isBusy()) return;
      await perform({
        name: `sync:${id}`,
        content: id,
        send: () => walletApi.syncWithdraw(id),
        done: ({ workflowState }) => `提现 ${moneyText(amount)} ${workflowState === 'completed' ? '已到账微信零钱' : '到账状态已刷新'}`,
        refused: '刷新到账状态失败',
        keepsId: false,
      });
    },
    async cancel({ id }: WalletWithdrawal) {
      if (isBusy()) return;
      const name = `cancel:${id}`;
      await perform({
        name,
        content: id,
        send: (requestId) => walletApi.cancelWithdraw(id, requestId),
        done: () => '',
        refused: '提现取消失败',
        rereads: ['done', 'refused', 'unconfirmed'],
      });
      const row = getState().data?.withdrawals.list.find((other) => other.id === id);
      // It was, though the answer was lost, or another window was faster.
      if (row?.workflowState === 'cancelled_released') clearOutcome();
    },
  };
}

/** One for as long as the window is open: whoever leaves the page while a withdrawal is on its way comes back to that same one. */
export const walletControllerOf = keptControllers(createWalletController);
