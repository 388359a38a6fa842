import { textOr } from './text.ts';

/** For a state without a label: what the service calls it, where those are words. Its codes, as `pending_acceptance`, are never shown. */
export function stateInWords(state: unknown, unknown = '状态待回读'): string {
  const text = textOr(state);
  return /^[\w\s.:-]*$/.test(text) ? unknown : text;
}

/** The service's own label holds, except for escrow, where the state says more. */
export function taskStatusLabel(state: unknown, serverLabel?: unknown): string {
  const word = textOr(state).toLowerCase();
  return (
    (!escrowStates.includes(word) && textOr(serverLabel)) ||
    taskLabels.get(word) ||
    taskLabelsByPart.find(([parts]) => parts.some((part) => `_${word}`.includes(`_${part}`)))?.[1] ||
    stateInWords(state)
  );
}

/** Where a capability stands on its way to the market. */
export function publishStatusLabel(status: unknown, reviewStatus: unknown): string {
  const [publish, review] = [Number(status), Number(reviewStatus)];
  const row = publishLabels.find(([statuses, reviews]) => statuses.includes(publish) || reviews.includes(review));
  return row?.[2] ?? stateInWords(status, '待完善');
}

/** Where a community post stands in its review. */
export function reviewStatusLabel(status: unknown): string {
  return reviewLabels.get(textOr(status).toLowerCase()) ?? stateInWords(status);
}

/** What has become of an agent's run. */
export const runStateLabel = (state: string): string => runLabels.get(state) ?? stateInWords(state);

const escrowStates = ['pending_payment', 'pending_escrow', 'escrow_paid'];

/** What a task can be. A new state is a row: its name in every list and on every page, and how far the task is, on which its rules rest. */
export type TaskState = keyof typeof taskStates;
type TaskPhase =
  | 'planned'
  | 'checked'
  | 'submitted'
  | 'unpaid'
  | 'open'
  | 'disputed'
  | 'confirming'
  | 'paidOut'
  | 'accepted'
  | 'settled'
  | 'archived'
  | 'ended';
const taskStates = {
  draft: ['草稿', 'planned'],
  human_planning: ['草稿', 'planned'],
  ai_decomposing: ['草稿', 'planned'],
  validating: ['校验中', 'checked'],
  decompose_ready: ['草稿', 'planned'],
  human_editing: ['修改中', 'planned'],
  pending_publish_review: ['人工审核中', 'submitted'],
  pending_payment: ['待托管', 'unpaid'],
  pending_escrow: ['待托管', 'unpaid'],
  escrow_paid: ['已托管', 'open'],
  in_progress: ['履约中', 'open'],
  reviewing: ['节点验收中', 'open'],
  arbitration: ['争议处理中', 'disputed'],
  pending_acceptance: ['待整单确认', 'confirming'],
  settling: ['结算中', 'paidOut'],
  accepted: ['已完成 · 待评价', 'accepted'],
  completed: ['已完成', 'paidOut'],
  settled: ['已完成', 'settled'],
  completed_with_dispute: ['争议后完成', 'disputed'],
  internal_completed: ['已完成归档', 'archived'],
  cancelled: ['已取消', 'ended'],
  closed: ['已关闭', 'ended'],
  expired: ['已过期', 'ended'],
} as const satisfies Readonly<Record<string, readonly [label: string, phase: TaskPhase]>>;

/** The states that belong to these phases. */
export const taskStatesIn = (...phases: readonly TaskPhase[]): ReadonlySet<string> =>
  new Set(Object.entries(taskStates).flatMap(([state, [, phase]]) => (phases.includes(phase) ? state : [])));

/** The labels of `taskStates`, and of the states that other records have for a task or a part of it. */
const taskLabels = new Map([
  ...Object.entries(taskStates).map(([state, [label]]) => [state, label] as const),
  ['canceled', '已取消'],
  ['unavailable', '暂不可领取'],
  ['abandoned', '已放弃'],
  ['withdrawn', '已撤回'],
  ['refunded', '已退款'],
  ['frozen', '已冻结'],
  ['disputed', '争议处理中'],
  ['failed', '处理失败'],
]);

/** For states without a label above: the first row that has the beginning of one of the state's words. "abandoned" is not "done". */
const taskLabelsByPart: readonly [parts: readonly string[], label: string][] = [
  [['complete', 'done', 'accepted', 'settled'], '已完成'],
  [['pending_publish_review', 'review', 'audit'], '人工审核中'],
  [['open', 'market', 'pool', 'available'], '市场可领取'],
  [['progress', 'running', 'delivery', 'claimed'], '履约中'],
  [['escrow', 'payment'], '待托管'],
  [['reject'], '审核驳回'],
  [['draft', 'decompos', 'planning'], '草稿'],
];

/** The first row that has the publish status or the review status. */
const publishLabels: readonly [statuses: readonly number[], reviews: readonly number[], label: string][] = [
  [[5], [], '已发布'],
  [[4], [2], '审核通过 · 待发布'],
  [[3], [3], '审核驳回'],
  [[2], [1, 4], '人工审核中'],
  [[0, 1], [], '草稿'],
];

const reviewLabels = new Map([
  ['published', '审核通过 · 已公开'],
  ['approved', '审核通过 · 已公开'],
  ['pending_review', '人工审核中'],
  ['resubmitted', '人工审核中'],
  ['rejected', '审核驳回'],
  ['withdrawn', '已撤回'],
  ['hidden', '已隐藏'],
  ['deleted', '已删除'],
  ['draft', '草稿'],
]);

const runLabels = new Map([
  ['queued', '排队中'],
  ['running', '执行中'],
  ['completed', '已完成'],
  ['succeeded', '已完成'],
  ['cancelled', '已取消'],
  ['failed', '执行失败'],
]);
