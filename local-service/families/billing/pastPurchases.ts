import { hour } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { books } from '#local-service/families/money/books.ts';
import { billing } from './billing.ts';

const { wangLan } = demoUsers;

/** What a demo account has bought, and the AI jobs that it has run. */
export function pastPurchases({ clock, inHistory, family }: Core) {
  const { buyFor, runFor, control } = family(billing);
  const { give } = family(books).control;
  const now = clock.now();
  const hoursAgo = <Result>(hours: number, act: () => Result) => inHistory(now - hours * hour, act);

  hoursAgo(300, () => {
    give(wangLan.id, 20_000n);
    buyFor(wangLan.id, { productType: 'recharge', sku: '200', paymentMethod: 'wallet' });
  });
  hoursAgo(299, () => buyFor(wangLan.id, { productType: 'plan', sku: 'pro', paymentMethod: 'points' }));

  const jobs = [
    { hours: 90, instruction: '把 12 条客户反馈归成三类，各写一句结论', tier: 'light', maxPoints: 200, end: 'completed' },
    { hours: 26, instruction: '为新品海报写六组标题和副标题，附一句选用理由', tier: 'standard', maxPoints: 600, end: 'completed' },
    { hours: 2, instruction: '核对 40 页品牌手册里的色值和字号，列出不一致的地方', tier: 'standard', maxPoints: 500, end: 'budget_paused' },
  ] as const;
  for (const { hours, end, ...job } of jobs) {
    const { id } = hoursAgo(hours, () => runFor(wangLan.id, job));
    hoursAgo(hours - 0.5, () => control.endJob(id, end));
  }
  return { endpoints: {} };
}
