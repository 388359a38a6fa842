import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { canSupplementEscrow, isAwaitingFirstEscrow, isFirstEscrowConfirmed } from '#web/features/task-lifecycle/taskRules.ts';
import { parseCents } from '#web/shared/format/money.ts';
import { stateInWords } from '#web/shared/format/statusLabels.ts';
import type { EscrowOrder, FundingReadiness } from './escrowApi.ts';
import type { EscrowCommand, EscrowKind } from './escrowReceipt.ts';

export type EscrowPhase =
  | 'loading'
  /** No order yet. */
  | 'ready'
  /** The task lacks something that its publisher has to fill in first. */
  | 'fill'
  /** The order waits for its payment. */
  | 'pending'
  /** The order ended without a payment, or is about to. */
  | 'terminal'
  | 'complete'
  /** The order is paid, but the task does not show it yet. */
  | 'paid_task_pending'
  /** The task is in no state in which anything could be paid. */
  | 'blocked'
  /** Nobody could read how things stand. */
  | 'error'
  /** An order was asked for, and nobody knows what became of it. */
  | 'unknown';

/** What the service's records say. */
export interface EscrowReading {
  readonly detail: TaskDetail;
  readonly order?: EscrowOrder | undefined;
  /** Read only while an order could be made. */
  readonly funding?: FundingReadiness | undefined;
}

/** What follows from them. */
export interface EscrowStanding {
  readonly phase: EscrowPhase;
  readonly canCreate: boolean;
  /** Until when the order may be paid by a code; 0 when it may not. */
  readonly payUntil: number;
  readonly notice: string;
  readonly error: string;
}

interface Circumstances {
  /** What this computer has written down of the order cannot be read: nothing is built on it. */
  readonly isBroken: boolean;
  readonly kind: EscrowKind;
  /** The order that was asked for and is not seen yet. */
  readonly held: EscrowCommand | undefined;
  readonly mockAttempted: boolean;
  readonly now: number;
}

/** A code is withdrawn so long before its order closes, or somebody would pay too late. */
const lastMs = 60_000;

const closed = { canCreate: false, payUntil: 0, notice: '', error: '' };

/** How things stand, and whether the order can be cancelled. */
export function standingOf(seen: EscrowReading, circumstances: Circumstances): EscrowStanding & { readonly canCancel: boolean } {
  if (circumstances.isBroken) return { ...closed, phase: 'unknown', canCancel: false, error: '本机订单记录与当前账号任务不一致。' };
  const { order } = seen;
  return { ...paymentStanding(seen, circumstances), canCancel: order?.paymentState === 'pending' && !order.status };
}

function paymentStanding({ detail, order, funding }: EscrowReading, { kind, held, mockAttempted, now }: Circumstances): EscrowStanding {
  const isFirst = kind === 'first';
  if (order?.paymentState === 'paid') {
    const isProven = order.paymentEvidence === 'wechat_receipt' && !mockAttempted;
    return isFirst ? firstPaid(detail, isProven) : supplementPaid(detail, isProven);
  }
  if (!(isFirst ? isAwaitingFirstEscrow(detail) : canSupplementEscrow(detail))) {
    const error = isFirst ? '当前任务不在已审核待托管阶段，不能发起首笔付款。' : '当前项目状态不允许追加托管。';
    return { ...closed, phase: 'blocked', error };
  }
  if (held) return { ...closed, phase: 'unknown', canCreate: true };
  if (order?.paymentState === 'pending') {
    if (order.paySecondsLeft === undefined) return { ...closed, phase: 'error', error: '服务端未返回可信付款时限，请刷新订单。' };
    const payUntil = now + order.paySecondsLeft * 1_000 - lastMs;
    return payUntil > now ? { ...closed, phase: 'pending', payUntil } : runOut('订单已到期或临近付款截止，二维码已撤去，请显式重新发起。');
  }
  if (funding && !funding.ready && funding.patchable) return { ...closed, phase: 'fill' };
  if (!order) return { ...closed, phase: 'ready', canCreate: true };
  return runOut(isFirst ? '原订单已结束。继续付款需明确重新建单。' : '本托管单已关闭，可重新建单。');
}

/** Nobody can pay this order any more, but another one may be made. */
export const runOut = (notice: string): EscrowStanding => ({ ...closed, phase: 'terminal', canCreate: true, notice });

const unproven = '该笔为本地测试或未核验凭据，不能作为真实付款验收。';

function firstPaid(detail: TaskDetail, isProven: boolean): EscrowStanding {
  if (!isFirstEscrowConfirmed(detail))
    return { ...closed, phase: 'paid_task_pending', notice: '订单已有入账记录，任务托管状态尚未确认，请继续只读核对。' };
  const notice = isProven ? '已分别回读确认订单微信入账凭据和任务托管状态。' : `已回读订单与任务的入账记录；${unproven}`;
  return { ...closed, phase: 'complete', notice };
}

/** Further nodes may come later, and have an order of their own. */
const supplementPaid = (detail: TaskDetail, isProven: boolean): EscrowStanding => ({
  ...closed,
  phase: 'complete',
  canCreate: canSupplementEscrow(detail),
  notice: `服务端已确认本单托管。${isProven ? '' : unproven}`,
});

/** Whether the order is this user's, for this task and of this kind. Another one is neither shown nor paid. */
export const isOwnOrder = (order: EscrowOrder, actor: string, taskId: string, kind: EscrowKind): boolean =>
  order.id !== '' &&
  order.ownerUserId === actor &&
  order.escrowTaskId === taskId &&
  order.businessType === (kind === 'supplement' ? 'task_scope_supplement' : '') &&
  Object.hasOwn(orderStateLabels, order.paymentState) &&
  Boolean(parseCents(order.orderAmount));

export function escrowOrderStatusLabel({ paymentState, statusText }: EscrowOrder): string {
  const label = orderStateLabels[paymentState as keyof typeof orderStateLabels] ?? stateInWords(paymentState);
  return ['pending', 'paid'].includes(paymentState) ? label : statusText || label;
}

const orderStateLabels = { pending: '待托管', paid: '已托管', expired: '已过期', cancelled: '已取消', failed: '支付失败' };
