import { carryOnFormer } from '#web/shared/commands/formerCommand.ts';
import { createNewRecord } from '#web/shared/commands/newRecord.ts';
import { walletApi } from './walletApi.ts';

const storedAs = 'withdrawal';

export type Withdrawal = ReturnType<typeof createWithdrawal>;

/** Applies for a withdrawal, once. `reload` reads the wallet again, whose money has moved. */
export function createWithdrawal(reload: () => Promise<unknown>) {
  carryOnFormer(
    storedAs,
    (actor) => `telvaro.wallet.withdraw.${encodeURIComponent(actor)}`,
    ({ request: wanted, ...sent }) => ({ earlier: [], ...sent, wanted }),
  );
  return createNewRecord({
    storedAs,
    send: walletApi.createWithdraw,
    readNewest: async () => (await walletApi.withdrawPage(1, 100)).list,
    // No withdrawal tells the payee's name.
    toldBy: ({ amount }, { realName }) => ({ amount, realName }),
    refused: (reason) => reason || '提现申请提交失败',
    // The dialog says it by a toast, wherever its user is by then.
    done: '',
    reload,
  });
}
