import { pickNumber, type Row, readList } from '#web/shared/api/answerReaders.ts';
import { parseCents } from '#web/shared/format/money.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { textOr } from '#web/shared/format/text.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import type { TaskDetail, TaskDetailNode } from './taskRecords.ts';
import { nodeStateLabel } from './taskStates.ts';

/** What the pages that close a task share: how a settlement stands, and whether the whole can be confirmed. */

/** The state of a settlement in one word; empty when the record does not tell. */
export function settlementState(record: Row | undefined): string {
  if (!record) return '';
  if (record.settled === true) return 'succeeded';
  const word = textOr(record.settlementState ?? record.state ?? record.workflowState).toLowerCase();
  return word || (statesByNumber.get(Number(record.settlementStatus ?? record.status)) ?? '');
}

export const isSettled = (record: Row | undefined): boolean => settlementLabel(settlementState(record)) === settledLabel;
/** The money went back to the publisher: nothing more will be paid out. */
export const isRefunded = (record: Row | undefined): boolean => settlementLabel(settlementState(record)) === refundedLabel;
/** The platform has decided about a finished node: its amount, or a part of it, is with the publisher again. */
export const isDecided = ({ workflowState, settlement, allocatedAmount }: DecidedNode): boolean =>
  workflowState === 'completed' &&
  (isRefunded(settlement) || (parseCents(settlement?.originalAmount) ?? Number.NaN) < (parseCents(allocatedAmount) ?? 0));
/** How a node stands. What was decided was not accepted. */
export const nodeStandingLabel = (node: DecidedNode): string => (isDecided(node) ? '平台已裁决' : nodeStateLabel(node.workflowState));
type DecidedNode = Pick<TaskDetailNode, 'workflowState' | 'settlement' | 'allocatedAmount'>;

export function settlementLabel(state: string): string {
  const word = state.trim().toLowerCase();
  return settlementLabels.get(word) ?? (word || '状态待回读');
}

/** The service's own verdict, else what the counts of the gate say: everything done and settled, nothing open. */
export function isFinalConfirmable(gate: Row | undefined): boolean {
  if (!gate) return false;
  const verdict = [gate.finalConfirmable, gate.readyToConfirm].find((value) => typeof value === 'boolean');
  if (verdict !== undefined) return verdict;

  const total = pickNumber(gate, 'nodeTotal', 'nodeCount') ?? readList(gate.nodes ?? gate.settlements).length;
  const count = (name: string) => pickNumber(gate, name) ?? 0;
  const finished = ['completedNodeCount', 'settledNodeCount'].every((name) => count(name) === total);
  const open = ['activeDisputeCount', 'unresolvedRefundCount', 'reconciliationDifference'].some((name) => count(name) !== 0);
  return total > 0 && finished && !open;
}

/** Only its publisher confirms a task. Both sides read how far it is. */
export const isOwnTask = ({ publisherUserId }: Pick<TaskDetail, 'publisherUserId'>): boolean =>
  publisherUserId === '' || publisherUserId === currentUserId();
/** What the other side reads instead. */
export const awaitedConfirmation = { title: '等待任务发布方整单确认', text: '确认后双方可以互相评价。' };

export const closureDateTime = (value: unknown, fallback = '服务端暂未返回') => timeText(value, fallback);

const settledLabel = '已结算';
const refundedLabel = '已退款';
const settlementLabels = new Map([
  ['succeeded', settledLabel],
  ['settled', settledLabel],
  ['success', settledLabel],
  ['completed', settledLabel],
  ['released', settledLabel],
  ['refunded', refundedLabel],
  ['processing', '结算处理中'],
  ['running', '结算处理中'],
  ['releasing', '结算处理中'],
  ['failed', '结算失败'],
  ['error', '结算失败'],
  ['review_required', '待财务复核'],
  ['manual_review', '待财务复核'],
  ['pending', '等待结算'],
  ['created', '等待结算'],
  ['queued', '等待结算'],
]);
const statesByNumber = new Map([
  [1, 'succeeded'],
  [2, 'failed'],
]);
