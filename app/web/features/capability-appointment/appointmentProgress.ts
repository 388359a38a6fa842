import { moneyText } from '#web/shared/format/text.ts';
import { type Step, stepsUntil } from '#web/shared/ui/StepList.tsx';
import { type AppointmentAction, appointmentActionLabel, appointmentStateLabel, terminationTypeLabel } from './appointmentLabels.ts';
import type { Appointment } from './appointmentRecords.ts';

type Fund = Pick<Appointment, 'paymentStatus' | 'settlementStatus'>;

/** The first row that has the payment's code or the state of the money. */
const fundWords: readonly [codes: string, settlement: string, words: string][] = [
  ['5', '', '部分退款 · 余额已结算'],
  ['', 'settled', '已结算'],
  ['3', 'refunded', '已退款'],
  ['2', 'refunding', '退款中'],
  ['4', 'cancelled', '已取消 · 未扣款'],
  ['1', 'locked', '已支付托管'],
  ['0', 'unpaid', '待支付'],
];

/** The amount, and where the money is. */
export function appointmentFundText({ paymentStatus, settlementStatus }: Fund, amount: string): string {
  const row = fundWords.find(([code, settlement]) => (code && code === paymentStatus) || (settlement && settlement === settlementStatus));
  return `${moneyText(amount)} ${row?.[2] ?? '· 资金状态待回读'}`;
}

const mainSteps = [
  { key: 'payment', label: '付款' },
  { key: 'confirmation', label: '确认' },
  { key: 'delivery', label: '交付' },
  { key: 'acceptance', label: '验收' },
  { key: 'settlement', label: '结算' },
  { key: 'completed', label: '完成' },
];
const stepOfState = new Map([
  ['awaiting_provider', 1],
  ['pending', 1],
  ['reschedule_proposed', 1],
  ['confirmed', 2],
  ['supplement_requested', 2],
  ['delivered', 3],
  ['completed', mainSteps.length],
]);

export type AppointmentCourse = Pick<Appointment, 'state'> &
  Partial<Pick<Appointment, 'terminationType' | 'rescheduleFromStatus' | 'disputeState'>>;

export function appointmentProgressSteps({
  state,
  terminationType = '',
  rescheduleFromStatus,
  disputeState = '',
}: AppointmentCourse): readonly Step[] {
  const done = (key: string, label: string): Step => ({ key, label, status: 'complete' });
  const end = (key: string, label: string): Step => ({ key, label, status: 'terminated' });
  // A proposal for another time leaves the appointment where it was.
  const stateBefore = state === 'reschedule_proposed' && rescheduleFromStatus === 'confirmed' ? 'confirmed' : state;
  const isRefunded = state === 'refunded' || state === 'partially_refunded';
  switch (state) {
    case 'refund_pending':
    case 'refunded':
      return [
        done('payment', '付款'),
        end('terminated', terminationTypeLabel(terminationType) || '预约终止'),
        { key: 'refunding', label: '退款处理', status: isRefunded ? 'complete' : 'active' },
        { key: 'refunded', label: '退款完成', status: isRefunded ? 'complete' : 'upcoming' },
      ];
    case 'partial_refund_pending':
    case 'partially_refunded':
      return [
        done('payment', '付款'),
        done('negotiated', isDecided(disputeState) ? '平台裁决' : '协商达成'),
        { key: 'refunding', label: '部分退款', status: isRefunded ? 'complete' : 'active' },
        { key: 'settlement', label: '余额结算', status: isRefunded ? 'complete' : 'upcoming' },
      ];
    case 'cancelled':
      return [done('created', '创建预约'), end('cancelled', '已取消')];
    default:
      return stepsUntil(mainSteps, stepOfState.get(stateBefore) ?? 0);
  }
}

const responsibilities = new Map([
  ['pending_payment', '需求方完成微信扫码支付'],
  ['reschedule_proposed', '需求方确认新的预约时间'],
  ['awaiting_provider', '服务者确认预约'],
  ['pending', '服务者确认预约'],
  ['confirmed', '服务者提交交付'],
  ['supplement_requested', '服务者提交交付'],
  ['delivered', '需求方验收或提出补充要求'],
  ['refund_pending', '支付渠道与平台完成退款核对'],
  ['refunded', '退款已完成，流程结束'],
  ['partial_refund_pending', '支付渠道完成协商退款，余额已结算'],
  ['partially_refunded', '协商退款与余额结算均已完成'],
  ['cancelled', '流程已终止'],
]);

/** Where the appointment stands under a proposal for another time, which may come before anybody has confirmed it. */
export const stateUnderProposal = ({ state, rescheduleFromStatus }: Pick<Appointment, 'state' | 'rescheduleFromStatus'>): string =>
  (state === 'reschedule_proposed' && rescheduleFromStatus) || state;

/** What waits for the viewer, by the action that does it. The first that is allowed. */
const ownSteps: readonly (readonly [action: AppointmentAction, title: string])[] = [
  ['pay', '请扫码付款'],
  ['accept_refund_proposal', '请答复对方的协商退款方案'],
  ['confirm', '请核对预约，决定是否接单'],
  ['accept_reschedule', '请答复服务者提出的新时间'],
  ['overdue_cancel', '服务者已超期，你可以取消并全额退款'],
  ['deliver', '请提交交付'],
  ['accept', '请验收当前交付'],
  ['review', '请评价本次服务'],
];
const ownActionOf = ({ allowed }: Pick<Appointment, 'allowed'>) => ownSteps.find(([action]) => allowed.has(action));
export const ownStepOf = (appointment: Pick<Appointment, 'allowed'>): string | undefined => ownActionOf(appointment)?.[1];

/** What the viewer may do, though nobody waits for it. */
const waysOut: ReadonlySet<string> = new Set<AppointmentAction>([
  'cancel',
  'reject',
  'propose_reschedule',
  'withdraw_reschedule',
  'request_supplement',
  'extend_accept',
  'overdue_cancel',
  'terminate',
  'propose_refund',
  'withdraw_refund_proposal',
  'open_dispute',
]);

/** What the viewer has to do now. Whoever only waits reads what for. */
export function currentActionText(appointment: Appointment): string {
  const { state, nextAction } = appointment;
  const [own] = ownActionOf(appointment) ?? [];
  if (own) return appointmentActionLabel(own);
  const actions = [...appointment.allowed];
  const [first] = actions;
  if (!first) return nextAction || '查看最新状态';
  const isWaiting = responsibilities.has(state) && actions.every((action) => waysOut.has(action));
  return isWaiting ? nextResponsibilityText(appointment) : appointmentActionLabel(first);
}

/** Not the two sides have agreed on where the money goes, but the platform has said so. */
export const isDecided = (disputeState: string): boolean => disputeState.startsWith('resolved');

/** Whether a dispute holds the appointment up, or has been decided. One that was taken back does neither. */
export function disputeStandingOf({ allowed, disputeState }: Appointment): 'running' | 'resolved' | undefined {
  if (!allowed.has('view_dispute') || disputeState === 'withdrawn') return undefined;
  return isDecided(disputeState) ? 'resolved' : 'running';
}

/** How the appointment stands. While the platform decides, its own state says what nobody can do. */
export const standingText = (appointment: Appointment): string =>
  disputeStandingOf(appointment) === 'running' ? '争议处理中' : appointmentStateLabel(appointment.state);

/** Who has to act next, and how. */
export function nextResponsibilityText(appointment: Appointment): string {
  const { state, negotiation, reviewTime, nextAction, deadline } = appointment;
  if (disputeStandingOf(appointment) === 'running') return '平台裁决预约争议';
  if (negotiation?.status === 'pending') return negotiation.isMine ? '等待对方答复协商退款方案' : '答复对方的协商退款方案';
  if (state === 'completed') return reviewTime ? '业务已闭环' : '需求方评价';
  const text = responsibilities.get(state) ?? (nextAction || '等待服务端更新责任人');
  return deadline?.isOverdue ? `${text}，已超期` : text;
}
