import { expect, test } from 'vitest';
import { isSettled } from '#web/features/task-lifecycle/closure.ts';
import { toTaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { finalConfirmationBlockers } from './finalConfirmationController.ts';
import { ledgerOf, nodeSeqLabel, timeLimitText } from './nodeSettlementController.ts';
import { refundedAmount, toAcceptanceReceipt, toFinalConfirmation, toNodeSettlement } from './settlementRecords.ts';

test.each([
  ['a record of its own', { settlement: { settlementState: 'succeeded', settlementId: 3 }, workflowState: 'failed' }, 'succeeded', '3'],
  ['the answer itself', { state: 'Processing', id: 4 }, 'processing', '4'],
  ['a finished node whose payment failed', { workflowState: 'completed', settlementStatus: 2 }, 'failed', ''],
  ['nothing', null, '', ''],
])('a settlement is read from %s', (_name, answer, state, id) => {
  expect(toNodeSettlement(answer)).toMatchObject({ state, id, pendingAmount: '' });
});

const task = toTaskDetail({
  decomposeDraftNodes: [
    { appNodeId: 1, title: '提纲', workflowState: 'completed', allocatedAmount: 300 },
    { appNodeId: 2, seq: 3, title: '译文', workflowState: 'completed', allocatedAmount: 500, settlementState: 'succeeded' },
  ],
});

test('without rows of the service the ledger comes from the plan, and a finished node is not taken for a paid one', () => {
  const settlement = toNodeSettlement({ settlementState: 'failed', settlementId: 9 });
  const rows = ledgerOf({ nodeId: '1', task, settlement, gate: undefined });
  expect(rows).toMatchObject([
    { nodeId: '1', title: '提纲', state: 'failed', settlementNo: 'SET-9', originalAmount: '300' },
    { nodeId: '2', state: 'succeeded', settlementNo: '' },
  ]);
  expect(rows.map(isSettled)).toEqual([false, true]);
  expect(['1', '2', '7'].map((id) => nodeSeqLabel(task, id))).toEqual(['01', '03', '7']);
  const ownView = toTaskDetail({ nodes: [{ id: 1, nodeSeq: 2, nodeTitle: '提纲' }] });
  expect([nodeSeqLabel(ownView, '1'), ledgerOf({ nodeId: '1', task: ownView, settlement, gate: undefined })]).toMatchObject([
    '02',
    [{ title: '提纲' }],
  ]);
});

test.each([
  [0, '按服务端实时处理'],
  [30, '预计 1 分钟'],
  [61, '预计 2 分钟'],
])('%i seconds are "%s"', (seconds, text) => {
  expect(timeLimitText(seconds)).toBe(text);
});

const complete = { nodeCount: 2, completedNodeCount: 2, settledNodeCount: '2' };
test.each([
  ['all is done', complete, [true, true, true, true]],
  ['a node is unpaid', { ...complete, settledNodeCount: 1 }, [true, false, true, true]],
  ['the books differ', { ...complete, reconciliationDifference: '0.01' }, [true, false, true, true]],
  ['a refund is open', { ...complete, unresolvedRefundCount: 1 }, [true, true, false, true]],
  ['there are no nodes', {}, [false, false, true, false]],
])('the four checks when %s', (_name, gate, passed) => {
  expect(finalConfirmationBlockers(toFinalConfirmation(gate), false).map((check) => check.passed)).toEqual(passed);
});

test("the service's own checks are shown as they are, but a confirmed task has passed the one of its state", () => {
  const gate = toFinalConfirmation({
    ...complete,
    blockers: [{ code: 'task_state', label: '任务状态', passed: false, message: '不在待确认阶段' }],
  });
  expect(finalConfirmationBlockers(gate, false)).toEqual(gate.blockers);
  expect(finalConfirmationBlockers(gate, true)).toMatchObject([{ passed: true, message: '任务已完成整单确认' }]);
  expect(toAcceptanceReceipt({ taskAcceptanceReceiptId: '', receiptId: 5, alreadyAccepted: true })).toMatchObject({
    id: '5',
    isReplay: true,
  });
});

test.each([
  ['3655.00', '2390.00', '765.00', '¥500'],
  ['3655', '2890', '765.00', ''],
  ['3655', '', '765.00', ''],
])('of %s in escrow, %s paid out and %s still there, "%s" went back', (total, released, locked, text) => {
  expect(refundedAmount(total, released, locked)).toBe(text);
});
