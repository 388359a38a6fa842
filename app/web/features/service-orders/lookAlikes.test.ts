import { beforeEach, test, vi } from 'vitest';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { tryLookAlikes } from '#web/testLookAlikes.ts';
import type { Call } from '#web/testService.ts';
import { createFulfilment, type Fulfilment } from './fulfilment.ts';
import { createOrderController, type OrderController } from './order/orderController.ts';
import { createOrderRequest } from './order/orderRequest.ts';
import { createOrderRecord } from './orderRecord.ts';
import { delivered, delivery, paidOrder, readOf } from './testOrder.ts';

type Records = typeof paidOrder;
type Pages = Omit<Fulfilment, 'record'> & { readonly controller: OrderController };

/** Every action of every controller of an order. */
type WritesOf<Controllers> = {
  readonly [Name in keyof Controllers]: Controllers[Name] extends { perform(action: infer Action extends string): unknown }
    ? Readonly<Record<Action, Write>>
    : never;
};

/** One write to an order, by user 7. */
interface Write {
  readonly by: 'buyer' | 'seller';
  readonly before: Records;
  readonly press: (pages: Pages) => Promise<boolean>;
  /** What it leaves, and where. */
  readonly made: object;
  readonly put: (made: object) => Partial<Records>;
  readonly others?: readonly object[];
}

beforeEach(() => {
  vi.spyOn(businessDialog, 'confirm').mockResolvedValue(true);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2030-01-01T08:00:00Z') });
});

const inState = (status: string, fields: object = {}): Records => ({
  ...paidOrder,
  order: { ...paidOrder.order, paymentVerified: false, status, ...fields },
});
const orderNow = (made: object) => ({ order: { ...paidOrder.order, paymentVerified: false, ...made } });
const week = 7 * 86_400;
const quote = { quoteVersion: 31, amount: '500.00', validUntil: Date.parse('2030-01-01T08:00:00Z') / 1_000 + week, deliveryDays: 7 };
const quoted = { quoteVersion: 31, quotes: [{ ...quote, includedRevisions: 1, acceptanceCriteria: '数字可核对' }] };
const failedRun = { executionId: '301', attempt: 1, status: 'failed' };
const runs = (...list: object[]) => ({ execution: { ...paidOrder.execution, list } });
const revisions = (...list: object[]) => ({
  revisions: { ...paidOrder.revisions, usedRevisions: list.length, remainingRevisions: 2 - list.length, list },
});
const revision = { revisionId: '601', round: 1, deliveryVersion: 1, deliveryId: '501', instruction: '补充图表', status: 'requested' };
const dispute = {
  caseId: '801',
  type: 'dispute',
  status: 'open',
  reason: '数字对不上',
  deliveryVersion: 1,
  deliveryId: '501',
  actorUserId: '7',
};
const disputing = { ...delivered.order, disputeStatus: 'pending' };
const files = [{ index: 0, name: '周报.pdf' }];

const writes: WritesOf<Pages> = {
  controller: {
    quote: {
      by: 'seller',
      before: inState('requested'),
      press({ controller }) {
        controller.edit({ amount: '500', acceptanceCriteria: '数字可核对' });
        return controller.perform('quote');
      },
      made: { status: 'quoted', ...quoted },
      put: orderNow,
    },
    decline: {
      by: 'seller',
      before: inState('requested'),
      press({ controller }) {
        controller.edit({ declineReason: '排期已满' });
        return controller.perform('decline');
      },
      made: { status: 'closed', closeReason: 'declined', closeNote: '排期已满' },
      put: orderNow,
      others: [{ status: 'closed', closeReason: 'withdrawn', closeNote: '排期已满' }],
    },
    confirm: {
      by: 'buyer',
      before: inState('quoted', quoted),
      press: ({ controller }) => controller.perform('confirm'),
      made: { status: 'awaiting_payment', quoteVersion: 31, frozenSnapshot: { confirmedAt: 19 } },
      put: (order) => orderNow({ ...quoted, ...order }),
      others: [{ status: 'closed', closeReason: 'quote_expired' }],
    },
    withdraw: {
      by: 'buyer',
      before: inState('quoted', quoted),
      press: ({ controller }) => controller.perform('withdraw'),
      made: { status: 'closed', closeReason: 'withdrawn' },
      put: orderNow,
      others: [{ status: 'closed', closeReason: 'declined' }],
    },
  },
  execution: {
    start: {
      by: 'seller',
      before: { ...paidOrder, ...runs() },
      press: ({ execution }) => execution.perform('start'),
      made: { executionId: '302', attempt: 1, status: 'running' },
      put: (run) => runs(run),
      others: [{}],
    },
    invoke: {
      by: 'buyer',
      before: { ...paidOrder, ...runs() },
      press: ({ execution }) => execution.perform('invoke'),
      made: { executionId: '302', attempt: 1, status: 'running' },
      put: (run) => runs(run),
      others: [{}],
    },
    retry: {
      by: 'seller',
      before: { ...paidOrder, ...runs(failedRun) },
      press: ({ execution }) => execution.perform('retry'),
      made: { executionId: '302', attempt: 2, status: 'running' },
      put: (run) => runs(run, failedRun),
      others: [failedRun],
    },
  },
  delivery: {
    submit: {
      by: 'seller',
      before: {
        ...paidOrder,
        artifacts: {
          list: [
            { attachmentId: '61', name: '周报.pdf' },
            { attachmentId: '62', name: '草稿.pdf' },
          ],
        },
      },
      press({ delivery }) {
        delivery.edit({ summary: '两版都已核对', artifactIds: ['61'] });
        return delivery.perform('submit');
      },
      made: { ...delivery, summary: '两版都已核对', files },
      put: (one) => ({ deliveries: { latestDeliveryVersion: 1, list: [one] } }),
      others: [{ ...delivery, summary: '两版都已核对', files: [{ index: 0, name: '草稿.pdf' }] }],
    },
    accept: {
      by: 'buyer',
      before: delivered,
      press: ({ delivery }) => delivery.perform('accept'),
      made: { ...delivery, status: 'accepted_pending_settlement', acceptanceId: '901' },
      put: (one) => ({ deliveries: { latestDeliveryVersion: 1, list: [one] } }),
    },
  },
  revisions: {
    request: {
      by: 'buyer',
      before: delivered,
      press({ revisions: panel }) {
        panel.edit({ instruction: '补充图表' });
        return panel.perform('request');
      },
      made: revision,
      put: (one) => revisions(one),
    },
    start: {
      by: 'seller',
      before: { ...delivered, ...revisions(revision) },
      press: ({ revisions: panel }) => panel.perform('start'),
      made: { ...revision, status: 'started', executionId: '302' },
      put: (one) => revisions(one),
      others: [revision],
    },
  },
  cases: {
    open: {
      by: 'buyer',
      before: delivered,
      press({ cases }) {
        cases.edit({ reason: '数字对不上' });
        return cases.perform('open');
      },
      made: dispute,
      put: (one) => ({ order: disputing, cases: { ...paidOrder.cases, list: [one] } }),
    },
    withdraw: {
      by: 'buyer',
      before: { ...delivered, order: disputing, cases: { ...paidOrder.cases, list: [dispute] } },
      press({ cases }) {
        cases.edit({ withdrawal: '已经谈妥' });
        return cases.perform('withdraw');
      },
      made: { caseId: '801', type: 'withdrawn', reason: '已经谈妥', actorUserId: '7' },
      put: (event) => ({ cases: { ...paidOrder.cases, list: [{ ...dispute, status: 'withdrawn' }], events: [event] } }),
    },
  },
  refund: {
    overdue: {
      by: 'buyer',
      before: { ...paidOrder, refund: { canOverdueRefund: true } },
      press: ({ refund }) => refund.perform('overdue'),
      made: { kind: 'overdue' },
      put: (one) => ({ refund: { refund: one } }),
      others: [{ kind: 'seller_unable' }],
    },
    unable: {
      by: 'seller',
      before: { ...paidOrder, refund: { canSellerUnable: true } },
      press({ refund }) {
        refund.edit({ reason: '电脑坏了' });
        return refund.perform('unable');
      },
      made: { kind: 'seller_unable' },
      put: (one) => ({ refund: { refund: one } }),
      others: [{ kind: 'overdue' }],
    },
  },
  dispute: {
    addEvidence: {
      by: 'buyer',
      before: { ...delivered, dispute: { exists: true, canSubmitEvidence: true } },
      press({ dispute: panel }) {
        panel.edit({ statement: '口径说明第 2 页已写明', fileUrl: 'https://example.com/a.pdf' });
        return panel.perform('addEvidence');
      },
      made: { evidenceId: '1', side: 'buyer', description: '口径说明第 2 页已写明', fileUrl: 'https://example.com/a.pdf' },
      put: (one) => ({ dispute: { exists: true, canSubmitEvidence: true, evidence: [one] } }),
      others: [{ evidenceId: '1', side: 'seller', description: '口径说明第 2 页已写明', fileUrl: 'https://example.com/a.pdf' }],
    },
  },
};

const named = Object.entries(writes).flatMap(([controller, ofController]) =>
  Object.entries<Write>(ofController).map(([action, write]) => [`${controller}: ${action}`, write] as const),
);

test.each(named)('nothing but what it leaves passes for a lost “%s”', (_name, { by, before, press, made, put, others }) => {
  const ofUser = (records: Records, made?: object) => {
    const service = { ...records, ...(made && put(made)) };
    return { ...service, order: { ...service.order, [`${by}UserId`]: '7' } };
  };
  return tryLookAlikes({
    made,
    isSingle: true,
    ...(others && { others }),
    answer: (there, call: Call) => readOf(ofUser(before, there), call),
    async write() {
      const record = createOrderRecord('7001', '7');
      const pages = { ...createFulfilment(record), controller: createOrderController(record) };
      await record.refresh();
      return press(pages);
    },
  });
});

test('another order of the same service is not the one whose answer was lost', () =>
  tryLookAlikes({
    made: { id: '7002', listingId: '9', requirement: '整理三张表', externalInputs: { city: '杭州' } },
    answer: (order, { path }) => (path.endsWith('/page') ? { list: order ? [order] : [], total: 1 } : order),
    async write() {
      const command = createOrderRequest('9');
      await command.make({ listingId: '9', requirement: '整理三张表', inputs: { city: '杭州' }, thirdPartyDisclosureConfirmed: true });
      return command.take() !== undefined;
    },
  }));
