import { settlementState } from '#web/features/task-lifecycle/closure.ts';
import { asRecord, isSet, pickNumber, pickText, type Row, readList, recordOrEmpty, textsOf } from '#web/shared/api/answerReaders.ts';
import { centsText, parseCents } from '#web/shared/format/money.ts';
import { moneyText } from '#web/shared/format/text.ts';

/** Where the money of a task is, as the service tells of it. Amounts that it does not name are empty, never zero. */

export type LedgerRow = Readonly<ReturnType<typeof toLedgerRow>>;
export type FinalConfirmation = Readonly<ReturnType<typeof toFinalConfirmation>>;
export type AcceptanceReceipt = Readonly<ReturnType<typeof toAcceptanceReceipt>>;

export function toNodeSettlement(answer: unknown) {
  const row = recordOrEmpty(answer);
  const record = asRecord(row.settlement) ?? row;
  return {
    state: stateIn(record),
    id: pickText(record, 'settlementId', 'id') || pickText(row, 'settlementId', 'id'),
    ...textsOf(record, 'originalAmount', 'providerAmount', 'commissionAmount', 'releaseLedgerId', 'commissionLedgerId'),
    completedAt: pickText(record, 'settledAt', 'completedAt', 'updateTime', 'createTime'),

    nodes: readList(row.nodes).map(toLedgerRow),
    taskTitle: pickText(row, 'taskTitle'),
    taskState: pickText(row, 'taskWorkflowState').toLowerCase(),
    estimatedSeconds: pickNumber(row, 'estimatedSeconds') ?? 0,
    /** Why it is not settled yet. */
    explanation: pickText(row, 'failureReason', 'message'),
    escrowTotal: pickText(row, 'escrowTotal', 'escrowAmount'),
    releasedTotal: pickText(row, 'releasedTotal', 'releasedAmount'),
    pendingAmount: pickText(row, 'pendingAmount'),
    difference: pickText(row, 'reconciliationDifference'),
  };
}

/** One node's share of the money. */
export function toLedgerRow(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    nodeId: pickText(row, 'nodeId', 'id'),
    title: pickText(row, 'nodeTitle', 'title'),
    state: stateIn(row),
    settlementNo: settlementNoIn(row),
    releaseLedgerId: pickText(row, 'releaseLedgerId'),
    evidenceSnapshotId: pickText(row, 'evidenceSnapshotId'),
    settledAt: pickText(row, 'settledAt', 'completedAt'),
    originalAmount: pickText(row, 'originalAmount'),
  };
}

/** Whether the publisher can confirm the task as a whole. `isFinalConfirmable` reads the verdict from the same row. */
export function toFinalConfirmation(row: Row) {
  const nodes = readList(row.nodes ?? row.settlements).map(toLedgerRow);
  return {
    workflowState: pickText(row, 'workflowState').toLowerCase(),
    taskTitle: pickText(row, 'taskTitle'),
    total: pickNumber(row, 'nodeTotal', 'nodeCount') ?? nodes.length,
    nodes,
    completed: pickNumber(row, 'completedNodeCount') ?? 0,
    settled: pickNumber(row, 'settledNodeCount') ?? 0,
    escrowAmount: pickText(row, 'escrowAmount', 'paidOrderAmount'),
    releasedAmount: pickText(row, 'releasedAmount'),
    lockedAmount: pickText(row, 'remainingLockedAmount'),
    disputes: pickNumber(row, 'activeDisputeCount') ?? 0,
    refunds: pickNumber(row, 'unresolvedRefundCount') ?? 0,
    difference: pickText(row, 'reconciliationDifference'),
    /** What the service itself has checked. */
    blockers: readList(row.blockers)
      .map(recordOrEmpty)
      .map((check) => ({
        code: pickText(check, 'code'),
        label: pickText(check, 'label'),
        passed: isSet(check, 'passed'),
        message: pickText(check, 'message', 'value'),
      })),
  };
}

export function toAcceptanceReceipt(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    id: pickText(row, 'taskAcceptanceReceiptId', 'receiptId'),
    requestKey: pickText(row, 'requestKey'),
    workflowState: pickText(row, 'workflowState').toLowerCase(),
    isReplay: isSet(row, 'idempotentReplay', 'alreadyAccepted'),
  };
}

/**
 * What went back to the publisher, by a decision or with work that was taken back. The service names only the other amounts, so this is the
 * rest.
 */
export function refundedAmount(total: string, released: string, locked: string): string {
  const [all = 0, paid = 0, open = 0] = [total, released, locked].map(parseCents);
  const isKnown = [total, released, locked].every(Boolean);
  return isKnown && all > paid + open ? moneyText(centsText(all - paid - open)) : '';
}

/** A node's row may bring the state of the node, too. It counts only where nothing speaks of the money. */
const stateIn = (row: Row) => settlementState({ ...row, workflowState: undefined }) || settlementState(row);

function settlementNoIn(row: Row): string {
  const id = pickText(row, 'settlementId');
  return pickText(row, 'settlementNo') || (id && `SET-${id}`);
}
