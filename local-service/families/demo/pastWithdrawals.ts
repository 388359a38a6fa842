/*
 * Builds a withdrawal history for three demo accounts by running the wallet's own controls at past
 * moments. One payout goes through to receipt, one is refused and followed by a new application,
 * and one stops after two passes.
 */
import { hour } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { wallet } from '#local-service/families/money/wallet.ts';
import { tasks } from '#local-service/families/tasks/tasks.ts';

const { linMu, chenYu, zhaoKe } = demoUsers;

/** What the demo accounts had paid out of what their tasks had earned them, and what is still under way. */
export function pastWithdrawals({ clock, inHistory, family }: Core) {
  // The result is dropped. The call comes first because the withdrawals draw on what the tasks
  // earned.
  family(tasks);
  const { apply, pass, reject, transferEnds, sync } = family(wallet).control;
  const now = clock.now();
  const hoursAgo = <Result>(hours: number, act: () => Result) => inHistory(now - hours * hour, act);

  const toLinMu = hoursAgo(40, () => apply(linMu.id, 120_000n));
  // A payout takes two passes before its transfer ends, so these hours must keep falling: 40, 35,
  // 30, 20.
  hoursAgo(35, () => pass(toLinMu));
  hoursAgo(30, () => pass(toLinMu));
  hoursAgo(20, () => {
    transferEnds(toLinMu, 'received');
    sync(toLinMu);
  });

  const refused = hoursAgo(200, () => apply(chenYu.id, 80_000n));
  hoursAgo(190, () => reject(refused, '收款微信与实名信息不一致'));
  hoursAgo(3, () => apply(chenYu.id, 50_000n));

  const toZhaoKe = hoursAgo(9, () => apply(zhaoKe.id, 150_000n));
  hoursAgo(8, () => pass(toZhaoKe));
  hoursAgo(7, () => pass(toZhaoKe));

  return { endpoints: {} };
}
