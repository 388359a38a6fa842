import fc from 'fast-check';
import { afterAll, expect, test } from 'vitest';
import { day } from '#local-service/core/clock.ts';
import { createCore } from '#local-service/core/core.ts';
import type { Call, Endpoints } from '#local-service/core/family.ts';
import { fieldsOf } from '#local-service/core/fields.ts';
import { centsOf } from '#local-service/core/money.ts';
import { Refusal } from '#local-service/core/refusal.ts';
import type { User } from '#local-service/core/users.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { disputes } from '#local-service/families/disputes.ts';
import { books } from '#local-service/families/money/books.ts';
import { payments } from '#local-service/families/money/payments.ts';
import { claims } from './claims.ts';
import { closing } from './closing.ts';
import { deliveries } from './deliveries.ts';
import { escrow } from './escrow.ts';
import { publisher } from './publisher.ts';
import { type Piece, placeOf, type Step, type Task, workOf } from './records.ts';
import { tasks } from './tasks.ts';

const { core } = createCore(Object.values(demoUsers), false);
const { add, course } = core.family(tasks);
const { balances } = core.family(books).state;
const money = core.family(payments);
const court = core.family(disputes);
const { claim } = core.family(claims).control;
afterAll(() => core.clock.stop());

const all: Endpoints = Object.assign(
  {},
  ...[claims, closing, deliveries, disputes, escrow, publisher].map((open) => core.family(open).endpoints),
);

/** Asks as the client does, without a network in between. */
function ask(user: User, name: keyof Endpoints, path: object, body: object = {}) {
  const endpoint = all[name];
  if (!endpoint) throw new Error(`Nobody answers ${name}.`);
  const fields = { path: fieldsOf({ ...path }), query: fieldsOf({}), body: fieldsOf({ ...body }) };
  const call: Call = { user, accessToken: '', requestId: String(core.newId()), headers: new Headers(), ...fields };
  return typeof endpoint === 'function' ? endpoint(call) : endpoint.answer(call);
}

const { linMu, chenYu, wangLan } = demoUsers;
const step = (amount: number): Step => ({ title: `第 ${amount} 步`, output: '一份文档', worker: 'human', days: 2, amount });

/** What can happen to a task, to the piece that it meets. Much of it is refused. */
const events: Readonly<Record<string, (task: Task, piece: Piece, cents: number) => unknown>> = {
  pay: ({ id }) => money.control.pay(ask(linMu, 'POST payment/escrow/create', {}, { taskId: id }) as bigint),
  claim: (task, { id }, cents) => claim(cents % 2 ? chenYu.id : wangLan.id, task.id, task.claimStrategy === 'by_node' ? id : undefined),
  giveUp: ({ id }, { owner }) => ask(userOf(owner?.userId), 'POST pool/task/:taskId/cancel-claim', { taskId: id }),
  deliver({ id: taskId, claimStrategy }, { id: nodeId, owner, deliveries: { length } }) {
    const user = userOf(owner?.userId);
    if (claimStrategy === 'by_node')
      return ask(user, 'POST node/:nodeId/submit', { nodeId }, { outputContent: '完成', expectedSubmitVersion: length });
    return ask(user, 'POST task/:taskId/whole-delivery/submit', { taskId }, { content: '完成', expectedSubmitVersion: length });
  },
  approve: (task, piece) => review(task, piece, 'approve'),
  sendBack: (task, piece) => review(task, piece, 'reject'),
  dispute: ({ id: taskId, claimStrategy }, { id, owner }, cents) =>
    ask(
      cents % 2 ? linMu : userOf(owner?.userId),
      'POST dispute/create',
      {},
      {
        taskId,
        nodeId: claimStrategy === 'by_node' ? id : undefined,
        reason: '交付与约定的内容相差很多',
      },
    ),
  makePeace: (_task, { dispute }) => court.control.withdraw(dispute?.id ?? 0n),
  decide(_task, { dispute, amount }, cents) {
    court.control.seal(dispute?.id ?? 0n);
    court.control.decide(dispute?.id ?? 0n, centsOf(amount) < cents ? centsOf(amount) : BigInt(cents), '按完成的部分结算');
  },
  execute: (_task, { dispute }) => court.control.execute(dispute?.id ?? 0n),
  refundsArrive: ({ id }) => money.ordersFor('task', id).forEach((order) => void money.control.refundArrives(order.id)),
  takeBack: (_task, { id }) => ask(linMu, 'POST node/:nodeId/withdraw', { nodeId: id }),
  grow: (task, _piece, cents) => task.claimStrategy === 'by_node' && task.pieces.length < 6 && course.extend(task, step(cents + 1)),
  payMore({ id }) {
    const { orderId } = ask(linMu, 'POST payment/escrow/:taskId/supplement', { taskId: id }) as { orderId: bigint };
    money.control.pay(orderId);
  },
  reclaim: ({ id }, piece) => ask(linMu, 'POST task/:taskId/reclaim', { taskId: id }, { nodeId: piece.id, reason: '逾期' }),
  confirm: ({ id }) => ask(linMu, 'POST task/:taskId/accept', { taskId: id }, { action: 'accept' }),
  cancel: ({ id }) => ask(linMu, 'POST task/:taskId/cancel', { taskId: id }),
  wait: (_task, _piece, cents) => core.clock.move((cents % 5) * day),
};

function review({ id: taskId, claimStrategy }: Task, { id: nodeId, deliveries: versions }: Piece, action: string) {
  const body = { action, reason: '请补充', expectedSubmitVersion: versions.length, expectedAcceptanceId: versions.at(-1)?.acceptanceId };
  return claimStrategy === 'by_node'
    ? ask(linMu, 'POST node/:nodeId/review', { nodeId }, body)
    : ask(linMu, 'POST task/:taskId/whole-delivery/review', { taskId }, body);
}

const userOf = (id: bigint | undefined) => [chenYu, wangLan].find((user) => user.id === id) ?? chenYu;

/** Work goes on more often than it is stopped. */
const usual = ['claim', 'deliver', 'approve', 'dispute', 'decide', 'execute', 'wait'].flatMap((name) => [name, name]);

const sum = (amounts: readonly bigint[]) => amounts.reduce((total, cents) => total + cents, 0n);

/** In escrow is what pieces can still earn, and what is on its way back. */
function expectBalance(task: Task) {
  const orders = money.ordersFor('task', task.id).filter(({ state }) => state === 'paid');
  const isUndecided = ({ progress, dispute }: Piece) => progress !== 'completed' && dispute?.state !== 'finance_processing';
  const open = placeOf(task) === 'market' ? workOf(task).filter(isUndecided) : [];
  const returning = orders.flatMap((order) => money.refundsOf(order)).filter(({ arrivedAt }) => !arrivedAt);
  const held = sum(orders.map(({ id }) => balances.get(`escrow ${id}`) ?? 0n));
  expect(held).toBe(sum(open.map(({ amount }) => centsOf(amount))) + sum(returning.map(({ cents }) => cents)));
  expect(sum([...balances.values()])).toBe(0n);
}

test('whatever happens to a task, its money is where its work stands', () => {
  const happened = new Set<string>();
  const happening = fc.record({ what: fc.constantFrom(...Object.keys(events), ...usual), which: fc.nat(2), cents: fc.nat(30_000) });
  const nodeCount = fc.nat(2);
  fc.assert(
    fc.property(nodeCount, fc.array(happening, { minLength: 60, maxLength: 80 }), (count, story) => {
      const words = { title: '读书会海报', summary: '', goal: '', standard: '印刷可用', tags: [], category: 'design' } as const;
      const levels = { difficulty: 'low', acceptance: 'low' } as const;
      const steps = count > 0 ? [step(100), step(0.07)].slice(0, count) : [step(300)];
      const task = add({
        ...words,
        ...levels,
        publisherId: linMu.id,
        mode: 'market',
        claimStrategy: count > 0 ? 'by_node' : 'whole_delivery',
        steps,
      });
      task.stage = 'pending_escrow';
      for (const { what, which, cents } of [{ what: 'pay', which: 0, cents: 0 }, ...story]) {
        const piece = task.pieces[which % task.pieces.length];
        try {
          if (piece) events[what]?.(task, piece, cents);
          happened.add(what);
        } catch (error) {
          if (!(error instanceof Refusal)) throw error;
        }
        expectBalance(task);
      }
    }),
    { numRuns: 300 },
  );
  expect([...happened].sort()).toEqual(Object.keys(events).sort());
});
