import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { createFulfilment } from './fulfilment.ts';
import { createOrderRecord } from './orderRecord.ts';
import { buyerId, delivered, readOf } from './testOrder.ts';

vi.setConfig({ testTimeout: 120_000 });

/** What a buyer can do about a delivery. The first two move all the money of the order. */
const acts = ['accept', 'refund', 'dispute', 'revise'] as const;
const moves = { accept: ['/accept', 'settlementStatus', 'settled'], refund: ['/overdue', 'refundStatus', 'refunding'] } as const;

/** An order whose service guards nothing but its version and the ids that it knows: the rest is the client's part. */
function createService() {
  const answers = new Map<string, object>();
  const asked = new Map<string, Set<string>>();
  const moved: string[] = [];
  const records = { ...delivered, refund: { canOverdueRefund: true } };

  const raise = (fields: object = {}) => {
    records.order = { ...records.order, ...fields, version: records.order.version + 1 };
  };
  function write({ path, body }: Call): object {
    const { requestId, ...decision } = JSON.parse(body);
    const ids = asked.get(path + JSON.stringify(decision)) ?? new Set();
    asked.set(path + JSON.stringify(decision), ids.add(requestId));
    const known = answers.get(requestId);
    if (known) return known;
    if (decision.expectedVersion !== records.order.version) return { code: 409, msg: '版本冲突' };
    const move = Object.values(moves).find(([end]) => path.endsWith(end));
    if (move) moved.push(path);
    raise(move && { [move[1]]: move[2] });
    if (move) records.refund = { canOverdueRefund: false };
    const data = {
      ...{ orderVersion: records.order.version, settled: false, refunded: false, charged: false, deliveryVersion: 1, round: 1 },
      ...{ deliveryId: '501', acceptanceId: '701', revisionId: '601', caseId: '801', type: 'dispute' },
      status: path.endsWith('/accept') ? 'accepted_pending_settlement' : path.endsWith('/case') ? 'open' : 'requested',
    };
    answers.set(requestId, { code: 0, data });
    return { code: 0, data };
  }
  return { records, moved, asked, raise, write };
}

const fate = fc.oneof(
  { weight: 4, arbitrary: fc.constant('ok') },
  { weight: 3, arbitrary: fc.constantFrom('lost request', 'late request', 'lost answer', 'failure after') },
);
const inWindow = fc.nat(1);
const event = fc.oneof(
  { weight: 6, arbitrary: fc.record({ kind: fc.constant('act' as const), inWindow, act: fc.constantFrom(...acts) }) },
  { weight: 2, arbitrary: fc.record({ kind: fc.constant('refresh' as const), inWindow }) },
  { weight: 4, arbitrary: fc.record({ kind: fc.constant('time passes' as const), steps: fc.integer({ min: 1, max: 12 }) }) },
  { weight: 1, arbitrary: fc.record({ kind: fc.constant('the seller acts' as const) }) },
);

test('the money of an order moves once, whatever becomes of the answers, and is never said to have moved when it has not', async () => {
  vi.spyOn(businessDialog, 'confirm').mockResolvedValue(true);
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: buyerId });
  const story = fc.asyncProperty(
    fc.array(event, { minLength: 3, maxLength: 16 }),
    fc.array(fate, { maxLength: 20 }),
    fc.scheduler(),
    async (events, fates, scheduler) => {
      const service = createService();
      serve(async (call) => {
        if (call.method === 'GET') {
          await scheduler.schedule(Promise.resolve(), call.path);
          return json({ code: 0, data: readOf(service.records, call) });
        }
        const next = fates.shift() ?? 'ok';
        await scheduler.schedule(Promise.resolve(), `${next}: to ${call.path}`);
        const answer = next.endsWith('request') ? undefined : service.write(call);
        if (next === 'late request') void scheduler.schedule(Promise.resolve(), `late to ${call.path}`).then(() => service.write(call));
        await scheduler.schedule(Promise.resolve(), `${next}: from ${call.path}`);
        if (next.startsWith('lost') || next.startsWith('late')) throw new TypeError('Failed to fetch');
        return next === 'ok' ? json(answer) : json({ code: 500, msg: '系统异常' }, 500);
      });

      const windows = [0, 1].map(() => createFulfilment(createOrderRecord('7001', buyerId)));
      const running: Promise<unknown>[] = [];
      const act = (window: (typeof windows)[number] | undefined, name: (typeof acts)[number]) => {
        if (!window) return;
        window.cases.edit({ reason: '数字与原表不一致' });
        window.revisions.edit({ instruction: '补上缺失的数据' });
        window.cases.adopt();
        window.revisions.adopt();
        const actions = {
          accept: () => window.delivery.perform('accept'),
          refund: () => window.refund.perform('overdue'),
          dispute: () => window.cases.perform('open'),
          revise: () => window.revisions.perform('request'),
        };
        running.push(actions[name]());
      };
      const pass = async (steps: number) => {
        for (let left = steps; left > 0 && scheduler.count() > 0; left -= 1) {
          await scheduler.waitOne();
          await new Promise(setImmediate);
        }
      };
      const comeToRest = async () => {
        await scheduler.waitFor(Promise.all(running));
        await pass(scheduler.count());
      };

      running.push(...windows.map(({ record }) => record.refresh()));
      for (const next of events) {
        if (next.kind === 'act') act(windows[next.inWindow], next.act);
        if (next.kind === 'refresh') running.push(windows[next.inWindow]?.record.refresh() ?? Promise.resolve());
        if (next.kind === 'time passes') await pass(next.steps);
        if (next.kind === 'the seller acts') service.raise();
        await pass(1);
        const isSaid = windows.some(({ delivery }) => delivery.getState().notice.includes('已验收'));
        expect(isSaid && !service.moved.some((path) => path.endsWith('/accept'))).toBe(false);
      }
      await comeToRest();

      // Once all is calm, the order can be brought to its end, if it is not there yet.
      fates.length = 0;
      running.push(...windows.map(({ record }) => record.refresh()));
      await comeToRest();
      act(windows[0], 'accept');
      await comeToRest();
      expect(service.moved).toHaveLength(1);
      // Each of the two windows has one id for one decision, however often it is sent.
      for (const ids of service.asked.values()) expect(ids.size).toBeLessThanOrEqual(windows.length);
    },
  );
  await fc.assert(story, { numRuns: Number(process.env.TELVARO_STORIES) || 300 });
});
