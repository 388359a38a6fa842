import fc from 'fast-check';
import { afterAll, expect, test } from 'vitest';
import { createCore } from '#local-service/core/core.ts';
import { Refusal, refuse } from '#local-service/core/refusal.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { type Dispute, disputes } from '#local-service/families/disputes.ts';
import { identity } from '#local-service/families/identity.ts';
import { books } from './books.ts';
import { feeOf, type Order, payments, type Settlement } from './payments.ts';
import { wallet } from './wallet.ts';

const about = { type: 'task', id: 1n, title: '品牌手册' };

const { core } = createCore(Object.values(demoUsers), false);
const { move, balanceOf, owedBy, state } = core.family(books);
const money = core.family(payments);
const { open: dispute, control: court } = core.family(disputes);
const { control: teller, state: till } = core.family(wallet);
const { bindWechat } = core.family(identity).control;
afterAll(() => core.clock.stop());

/** Three people, and all that happens between them. */
function openMarket() {
  const people = [core.newId(), core.newId(), core.newId()] as const;
  people.forEach(bindWechat);
  const orders = people.map((payerId) => money.open({ payerId, cents: 50_000n, about, onPaid: () => {} }));
  for (const { id } of orders) money.control.pay(id);
  return {
    people,
    orders,
    disputes: [] as Dispute[],
    unfreeze: [] as (() => void)[],
    settlements: () => money.state.settlements.filter(({ order }) => orders.includes(order)),
    withdrawals: () => till.withdrawals.filter(({ userId }) => people.includes(userId)),
  };
}
type Market = ReturnType<typeof openMarket>;

/** What can happen, to the one that the number picks. Much of it is refused. */
const events = {
  order: ({ orders, people }, which, cents) => {
    orders.push(money.open({ payerId: pick(people, which), cents, about, onPaid: () => {} }));
  },
  pay: ({ orders }, which) => money.control.pay(pick(orders, which).id),
  cancel: ({ orders }, which) => money.cancel(pick(orders, which)),
  settle: ({ orders, people }, which, cents) =>
    money.settle(pick(orders, which), partOf(pick(orders, which), cents), pick(people, which + 1)),
  settleAll({ orders, people }, which) {
    const order = pick(orders, which);
    money.settle(order, balanceOf(`escrow ${order.id}`), pick(people, which + 1));
  },
  revoke({ settlements }, which, cents) {
    const settlement = pick(settlements(), which);
    money.revoke(settlement, cents % (settlement.cents - settlement.takenBack + 2n));
  },
  refund: ({ orders }, which, cents) => money.refund(pick(orders, which), partOf(pick(orders, which), cents)),
  refundArrives: ({ orders }, which) => money.control.refundArrives(pick(orders, which).id),
  freeze: ({ orders, unfreeze }, which, cents) => unfreeze.push(money.freeze(pick(orders, which), partOf(pick(orders, which), cents))),
  unfreeze: ({ unfreeze }, which) => pick(unfreeze, which)(),

  dispute({ orders, people, disputes }, which, cents) {
    const order = pick(orders, which);
    const sides = { initiatorId: order.payerId, sellerId: pick(people, which + 1) };
    const ends = { onDecision: () => {}, onWithdrawn: () => {} };
    disputes.push(dispute({ about, facts: {}, order, cents: partOf(order, cents), reason: '', ...sides, ...ends }));
  },
  takeDisputeBack: ({ disputes }, which) => court.withdraw(pick(disputes, which).id),
  decide({ disputes }, which, cents) {
    const { id, cents: frozen } = pick(disputes, which);
    court.seal(id);
    court.decide(id, cents % (frozen + 2n), '');
  },
  execute: ({ disputes }, which) => court.execute(pick(disputes, which).id),

  hold: ({ people }, which, cents) => move(`available ${pick(people, which)}`, `held ${pick(people, which)}`, cents, about),
  withdraw: ({ people }, which, cents) => teller.apply(pick(people, which), cents),
  withdrawAll: ({ people }, which) => teller.apply(pick(people, which), balanceOf(`available ${pick(people, which)}`)),
  passReview: ({ withdrawals }, which) => teller.pass(pick(withdrawals(), which).id),
  failReview: ({ withdrawals }, which) => teller.reject(pick(withdrawals(), which).id, ''),
  received: ({ withdrawals }, which) => teller.transferEnds(pick(withdrawals(), which).id, 'received'),
  transferFails: ({ withdrawals }, which) => teller.transferEnds(pick(withdrawals(), which).id, 'failed'),
  timePasses: (_market, which) => core.clock.move(which * 30_000),
} satisfies Record<string, (market: Market, which: number, cents: bigint) => unknown>;

function pick<Item>(items: readonly Item[], which: number): Item {
  const item = items[which % items.length];
  return item === undefined ? refuse(404, 'There is none yet.') : item;
}

/** Some of what is free in the escrow, sometimes all, sometimes a cent too much. */
const partOf = (order: Order, cents: bigint) => cents % (money.restOf(order) + 2n);

const sum = (amounts: Iterable<bigint>) => [...amounts].reduce((total, cents) => total + cents, 0n);

/** Paid = settled + refunded + still in escrow, and each refund went out once. */
function isBalanced({ id, state, cents, settled, refunded, frozen }: Order) {
  const inEscrow = balanceOf(`escrow ${id}`);
  const arrived = money.state.refunds.filter(({ order, arrivedAt }) => order.id === id && arrivedAt);
  return (
    settled + refunded + inEscrow === (state === 'paid' ? cents : 0n) &&
    refunded === sum(arrived.map((refund) => refund.cents)) &&
    frozen >= 0n &&
    frozen <= inEscrow
  );
}

/** What people have is what they earned and were not paid out: no cent more, no cent twice. */
function hasTheirOwn(id: bigint) {
  const own = (['available', 'frozen', 'held'] as const).map((kind) => balanceOf(`${kind} ${id}`));
  const earned = money.state.settlements.filter(({ sellerId }) => sellerId === id);
  const paidOut = till.withdrawals.filter(({ userId, state }) => userId === id && state === 'completed');
  const due = sum(earned.map(keptOf)) - sum(paidOut.map(({ cents }) => cents));
  return own.every((cents) => cents >= 0n) && sum(own) - owedBy(id) === due;
}

const keptOf = ({ cents, takenBack }: Settlement) => cents - takenBack - (feeOf(cents) - feeOf(takenBack));

test('whatever is paid, settled, refunded, disputed and paid out, in any order, every cent is somewhere, once', () => {
  const happened = new Set<string>();
  const event = fc.record({
    name: fc.constantFrom(...(Object.keys(events) as (keyof typeof events)[])),
    which: fc.nat(7),
    cents: fc.oneof(fc.bigInt(1n, 40n), fc.bigInt(1n, 100_000n)),
  });
  const story = fc.property(fc.array(event, { maxLength: 120, size: 'max' }), (list) => {
    const market = openMarket();
    for (const { name, which, cents } of list) {
      try {
        events[name](market, which, cents);
        happened.add(name);
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
      }
      expect([market.orders.filter((order) => !isBalanced(order)), market.people.filter((id) => !hasTheirOwn(id))]).toEqual([[], []]);
    }
    expect(sum(state.balances.values())).toBe(0n);
  });
  fc.assert(story, { numRuns: 150 });
  expect([...happened].sort()).toEqual(Object.keys(events).sort());
});
