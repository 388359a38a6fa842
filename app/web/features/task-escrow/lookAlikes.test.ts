import { test } from 'vitest';
import { type TriedWrite, tryLookAlikes } from '#web/testLookAlikes.ts';
import type { FundingPatch } from './escrowApi.ts';
import { createEscrowController } from './escrowController.ts';

const order = { id: 21, ownerUserId: 7, escrowTaskId: 11, paymentState: 'pending', orderAmount: '100.00', paySecondsLeft: 1_800 };
const awaiting = { id: 11, ownerUserId: 7, taskMode: 'market', workflowState: 'pending_escrow', publishReviewStatus: 2, reviewVerified: 1 };

/** What the service answers for a task with this order and these texts. */
const readOf = (path: string, newest: object | null, funding: object) => {
  if (path.endsWith('/payment/readiness')) return { nativeReady: 1, payEnabled: 1, mockPaidEnabled: 1 };
  if (path.endsWith('/readiness')) return { taskId: 11, patchable: true, ...funding };
  return path.endsWith('/detail') ? awaiting : newest;
};

/** An order as it stands after the write. */
const ofOrder = (
  paymentState: string,
  press: (escrow: ReturnType<typeof createEscrowController>) => Promise<void>,
): TriedWrite<object> => ({
  made: { ...order, paymentState },
  others: [{ ...order, id: 22, paymentState }],
  isSingle: true,
  answer: (after, { path }) => readOf(path, after ?? order, {}),
  async write() {
    const escrow = createEscrowController('11', 'first');
    await escrow.refresh();
    await press(escrow);
    return escrow.getState().error === '';
  },
});

const ofFunding = (patch: FundingPatch, made: object, before: object): TriedWrite<object> => ({
  made,
  isSingle: true,
  answer: (after, { path }) => readOf(path, null, after ?? before),
  async write() {
    const escrow = createEscrowController('11', 'first');
    await escrow.refresh();
    await escrow.saveFunding(patch);
    return escrow.getState().fillError === '';
  },
});

const node = { nodeId: '3', nodeTitle: '初稿', allocatedAmount: 600 };

test.each([
  ['an order that is closed', ofOrder('cancelled', (escrow) => escrow.cancelOrder())],
  ['a payment that is booked by hand', ofOrder('paid', (escrow) => escrow.mock())],
  ['a budget', ofFunding({ kind: 'budget', budgetAmount: 1_200 }, { budgetAmount: '1200.00' }, { budgetAmount: '' })],
  [
    'the texts of a node',
    ofFunding({ kind: 'nodes', nodes: [node] }, { nodes: [{ ...node, allocatedAmount: '600.00' }] }, { nodes: [{ nodeId: 3 }] }),
  ],
])('nothing but what it leaves passes for %s whose answer was lost', (_name, write) => tryLookAlikes(write));
