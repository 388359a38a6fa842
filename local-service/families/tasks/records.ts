import type { Core } from '#local-service/core/family.ts';

/** A task as the service holds it. What follows from it, its state among that, is worked out when it is asked for. */
export interface Task extends Plan {
  readonly id: bigint;
  readonly publisherId: bigint;
  readonly mode: 'market' | 'private_project';
  /** What can be taken: the nodes, or one piece that is the whole of a task without nodes. */
  readonly pieces: readonly Piece[];
  /** Who has joined a private project. */
  readonly memberIds: Set<bigint>;
  publishedAt: number;
  stage: Stage;
  listed: boolean;
  /** The payment order that holds its reward. */
  orderId?: bigint;
  /** What its publisher has settled on the way to the market. */
  publishing?: Publishing;
  /** How far the platform is with the plan and the nodes that it makes by itself. */
  generation?: Generation;
  /** Where the review stands when the stage does not tell: taken back, or submitted again. */
  reviewStatus?: number;
}

export interface Publishing {
  /** Who finds the task: everybody, or only who is invited. */
  readonly visibility: 'market' | 'private';
  /** The ids of the invited, as the publisher sent them. */
  readonly invited: string;
  readonly revisionLimit: number;
  readonly deliveryDays?: number;
}

export interface Generation {
  readonly state: 'queued' | 'planning' | 'decomposing' | 'completed' | 'failed' | 'cancelled';
  readonly updatedAt: string;
  readonly attempt: number;
  readonly errorMessage?: string;
}

/** What the publisher wants. */
export interface Plan {
  readonly title: string;
  readonly summary: string;
  readonly goal: string;
  readonly standard: string;
  readonly remark?: string;
  readonly category: keyof typeof categories;
  readonly tags: readonly string[];
  readonly claimStrategy: 'by_node' | 'whole_task' | 'whole_delivery';
  readonly difficulty: keyof typeof levels;
  readonly acceptance: keyof typeof levels;
}

export interface Piece {
  readonly id: bigint;
  readonly title: string;
  readonly output: string;
  readonly worker: keyof typeof workers;
  readonly days: number;
  readonly amount: number;
  /** What has to be accepted before this one begins. */
  readonly after?: Piece;
  /** The fields of a node that its publisher confirmed, as they read them back. */
  readonly formal?: Readonly<Record<string, unknown>>;
  owner?: { readonly userId: bigint; readonly since: number };
  /** How far its owner has come. */
  progress?: 'submitted' | 'revision_requested' | 'completed' | 'arbitration';
  /** How its owner was paid. A dispute can end without. */
  settlementId?: bigint;
  disputeId?: bigint;
}

/** A piece that nobody has taken. */
export type Step = Pick<Piece, 'title' | 'output' | 'worker' | 'days' | 'amount'>;

export interface Draft extends Plan {
  readonly id?: bigint;
  readonly publisherId: bigint;
  readonly mode: Task['mode'];
  readonly steps: readonly Step[];
}

/** A task as its publisher has written it. */
export function newTask({ steps, ...draft }: Draft, { clock, newId }: Core): Task {
  const pieces: Piece[] = [];
  for (const step of steps) pieces.push({ ...step, id: newId(), after: pieces.at(-1) });
  return { ...draft, id: draft.id ?? newId(), pieces, memberIds: new Set(), publishedAt: clock.now(), stage: 'draft', listed: true };
}

export interface PieceOfTask {
  readonly task: Task;
  readonly piece: Piece;
}

export const categories = {
  copywriting: '文案翻译',
  design: '设计',
  data: '数据处理',
  software: '软件开发',
  media: '视频音频',
  service: '运营客服',
};
export const workers = { human: '人工', hybrid: '人机协作', ai: 'AI' };
export const levels = { low: '基础', medium: '标准', high: '严格' };

/** Where a task stands in each stage, how its review went, and whether its reward is in escrow. */
const stages = {
  draft: { at: 'draft', review: 0, paid: 0 },
  human_planning: { at: 'draft', review: 0, paid: 0 },
  ai_decomposing: { at: 'draft', review: 0, paid: 0 },
  validating: { at: 'draft', review: 0, paid: 0 },
  decompose_ready: { at: 'draft', review: 0, paid: 0 },
  human_editing: { at: 'draft', review: 3, paid: 0 },
  pending_publish_review: { at: 'gates', review: 1, paid: 0 },
  pending_payment: { at: 'gates', review: 2, paid: 0 },
  pending_escrow: { at: 'gates', review: 2, paid: 0 },
  published: { at: 'market', review: 2, paid: 1 },
  settling: { at: 'end', review: 2, paid: 1 },
  accepted: { at: 'end', review: 2, paid: 1 },
  completed_with_dispute: { at: 'end', review: 2, paid: 1 },
  internal_completed: { at: 'end', review: 0, paid: 0 },
  cancelled: { at: 'closed', review: 2, paid: 0 },
  closed: { at: 'closed', review: 2, paid: 0 },
  expired: { at: 'closed', review: 2, paid: 0 },
} as const;

export type Stage = keyof typeof stages;

export const placeOf = ({ stage }: Task) => stages[stage].at;

/** A private project passes no review and holds no money. */
export function gatesOf({ stage, mode, reviewStatus = stages[stage].review }: Task) {
  const { paid } = stages[stage];
  return mode === 'market' ? { publishReviewStatus: reviewStatus, reviewVerified: reviewStatus === 2 ? 1 : 0, paymentStatus: paid } : {};
}

export const moneyIn = ({ mode }: Task, amount: number) => (mode === 'market' ? amount : undefined);

export const nodesOf = ({ claimStrategy, pieces }: Task) => (claimStrategy === 'whole_delivery' ? [] : pieces);
export const amountOf = ({ pieces }: Task) => pieces.reduce((sum, { amount }) => sum + amount, 0);
export const daysOf = ({ pieces }: Task) => pieces.reduce((sum, { days }) => sum + days, 0);

export function workerOf({ pieces: [first, ...others] }: Task): Piece['worker'] {
  return first && others.every(({ worker }) => worker === first.worker) ? first.worker : 'hybrid';
}

export const day = 24 * 3_600_000;

export const dueAt = ({ owner, days }: Piece) => owner && owner.since + days * day;

export const isOpen = (piece: Piece) => !piece.owner;

export function stateOfPiece({ owner, progress, after }: Piece) {
  if (progress) return progress;
  if (!owner) return 'open_pool';
  return after && after.progress !== 'completed' ? 'pending' : 'running';
}

export function stateOf({ stage, mode, claimStrategy, pieces }: Task): string {
  const some = (...states: readonly string[]) => pieces.some((piece) => states.includes(stateOfPiece(piece)));
  if (stage !== 'published') return stage;
  if (mode === 'private_project') return 'in_progress';
  if (pieces.every(isOpen)) return 'escrow_paid';
  if (some('arbitration')) return 'arbitration';
  if (some('open_pool', 'pending', 'running', 'revision_requested')) return 'in_progress';
  if (some('submitted')) return 'reviewing';
  // What is delivered as a whole has been accepted as a whole.
  return claimStrategy === 'whole_delivery' ? 'accepted' : 'pending_acceptance';
}

const standings: Readonly<Record<string, string>> = {
  escrow_paid: '待领取',
  in_progress: '履约中',
  reviewing: '待验收',
  arbitration: '争议处理中',
  pending_acceptance: '待最终确认',
  settling: '结算中',
  accepted: '待评价',
  completed_with_dispute: '已完成',
  internal_completed: '已完成',
  cancelled: '已取消',
  closed: '已关闭',
  expired: '已过期',
};

/** What the members of its group read of a task. Once it is closed nobody writes there. */
export const standingOf = (task: Task) => ({ status: standings[stateOf(task)] ?? '准备中', readOnly: placeOf(task) === 'closed' });
