import fc from 'fast-check';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { type Ask, staySignedIn } from '#local-service/testClient.ts';

const { linMu, zhaoKe } = demoUsers;
let service: LocalService;
let ask: Ask;
beforeAll(async () => {
  service = await openLocalService();
  ask = await staySignedIn(service, zhaoKe);
  service.control.books.give(zhaoKe.id, 1_000_000_000n);
});
afterAll(() => service.close());

let requests = 0;
async function send(path: string, body: object) {
  requests += 1;
  return ask(`POST billing/${path}`, { requestId: `r${requests}`, priceVersion: '2026-10', ...body });
}

const hour = 3_600_000;
/** What can happen in an account, to the thing that the number picks. Much of it is refused. */
const events = {
  recharge: (accountId, which) =>
    send('orders', { accountId, productType: 'recharge', sku: ['50', '200'][which % 2], paymentMethod: 'wallet' }),
  plan: (accountId, which) =>
    send('orders', { accountId, productType: 'plan', sku: 'team', paymentMethod: ['points', 'wallet'][which % 2] }),
  card: (accountId) => send('orders', { accountId, productType: 'card', sku: 'reset', paymentMethod: 'points' }),
  redeem: (accountId) => send('cards/redeem', { accountId }),
  refund: (accountId, which) => send(`orders/${pick(payerOf(accountId).orders, which)}/refund`, { accountId }),
  run: (accountId, which) =>
    send('jobs', { accountId, instruction: '整理', tier: 'light', maxPoints: 1 + which * 700, allowPurchased: which % 2 === 1 }),
  cancel: (accountId, which) => send(`jobs/${pick(payerOf(accountId).jobs, which)}/cancel`, { accountId }),
  stop: async (accountId, which) => {
    const id = pick(payerOf(accountId).jobs, which);
    if (id) service.control.billing.endJob(id, which % 2 ? 'budget_paused' : 'pending_review');
  },
  soon: async () => service.control.moveClock(1_000),
  later: async (_accountId, which) => service.control.moveClock(which * 100 * hour),
} satisfies Record<string, (accountId: bigint, which: number) => Promise<unknown>>;

const pick = (things: readonly { readonly id: bigint }[], which: number) => things[which % things.length]?.id ?? 0n;
function payerOf(accountId: bigint) {
  const payer = service.state.billing.payers.find(({ id }) => id === accountId);
  if (!payer) throw new Error('There is no such account.');
  return payer;
}

test('whatever is bought, run, cancelled and refunded, in any order, no point and no cent appears or vanishes', async () => {
  const balance = (account: string) => service.state.books.balances.get(account as 'platform') ?? 0n;
  const event = fc.record({ name: fc.constantFrom(...(Object.keys(events) as (keyof typeof events)[])), which: fc.nat(7) });
  const story = fc.asyncProperty(fc.array(event, { maxLength: 25, size: 'max' }), async (list) => {
    const { data } = await send('teams', { name: '账目' });
    const accountId = BigInt(String((data as { id: unknown }).id));
    const payer = payerOf(accountId);
    for (const { name, which } of list) {
      await events[name](accountId, which);
      const { packageBalance, packageReserved, periods, orders } = payer;
      expect(packageReserved, name).toBeGreaterThanOrEqual(0);
      expect(packageBalance, name).toBeGreaterThanOrEqual(packageReserved);
      expect(packageBalance, name).toBeLessThanOrEqual(packageReserved + (periods.length > 0 ? 40_000 : 0));
      expect(orders.filter(({ refunded, cents }) => refunded < 0n || refunded > cents)).toEqual([]);
    }
    // What was granted was paid for, each period once.
    const grants = payer.entries.filter(({ kind }) => kind === 'subscription_grant').length;
    expect(grants).toBeLessThanOrEqual(payer.orders.filter(({ productType }) => productType === 'plan').length);
    const running = payer.jobs.filter(({ status }) => status === 'queued' || status === 'running');
    expect(balance(`pledged ${accountId}`)).toBe(running.reduce((sum, { pledge }) => sum + pledge.left(), 0n));
    expect([...service.state.books.balances.values()].reduce((sum, cents) => sum + cents, 0n)).toBe(0n);
  });
  await fc.assert(story, { numRuns: 60 });
});

test('a member spends no more of a team than its manager allows for a day', async () => {
  const { data } = await send('teams', { name: '限额' });
  const accountId = BigInt(String((data as { id: unknown }).id));
  await events.recharge(accountId, 0);
  await send(`teams/${accountId}/members`, { accountId, userId: String(linMu.id), dailyLimit: 500 });
  service.control.moveToMorning();
  const member = await staySignedIn(service, linMu);
  const run = async (maxPoints: number) => {
    requests += 1;
    const job = { requestId: `r${requests}`, accountId, instruction: '整理', tier: 'light', maxPoints, allowPurchased: true };
    return (await member('POST billing/jobs', job)).code;
  };
  expect([await run(501), await run(400), await run(200)]).toEqual([409, 0, 409]);
  service.control.moveClock(24 * hour);
  expect(await run(200)).toBe(0);
});

test('whoever gives a plan back gives back its renewal too, which is paid back whole', async () => {
  const { data } = await send('teams', { name: '退订' });
  const accountId = BigInt(String((data as { id: unknown }).id));
  const before = service.state.books.balances.get(`available ${zhaoKe.id}`);
  for (const _period of ['current', 'next']) await events.plan(accountId, 1);
  const { orders } = payerOf(accountId);
  await send(`orders/${orders.at(-1)?.id}/refund`, { accountId });
  expect([orders.map(({ status }) => status), payerOf(accountId).periods]).toEqual([['refunded', 'refunded'], []]);
  expect(service.state.books.balances.get(`available ${zhaoKe.id}`)).toBe(before);
});
