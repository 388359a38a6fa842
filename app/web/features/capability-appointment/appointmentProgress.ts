import { moneyText } from '#web/shared/format/text.ts';
import type { Step } from '#web/shared/ui/StepList.tsx';
import { type AppointmentAction, appointmentActionLabel } from './appointmentLabels.ts';
import type { Appointment } from './appointmentRecords.ts';
import { appointmentStateLabel, appointmentStateOf } from './appointmentStates.ts';
import { type AppointmentEnding, isDecided } from './appointmentSteps.ts';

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

/** Nothing when this client does not know the state: it would mark a wrong step. */
export const appointmentProgressSteps = (appointment: AppointmentCourse): readonly Step[] =>
  appointmentStateOf(stateUnderProposal(appointment))?.steps(appointment) ?? [];

export type AppointmentCourse = AppointmentEnding & Pick<Appointment, 'state'> & Partial<Pick<Appointment, 'rescheduleFromStatus'>>;

/** Where the appointment stands under a proposal for another time, which may come before anybody has confirmed it. */
export const stateUnderProposal = ({ state, rescheduleFromStatus }: AppointmentCourse): string =>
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
  const isWaiting = appointmentStateOf(state) !== undefined && actions.every((action) => waysOut.has(action));
  return isWaiting ? nextResponsibilityText(appointment) : appointmentActionLabel(first);
}

/** Whether a dispute holds the appointment up, or has been decided. One that was taken back does neither. */
export function disputeStandingOf({ allowed, disputeState }: Appointment): 'running' | 'resolved' | undefined {
  if (!allowed.has('view_dispute') || disputeState === 'withdrawn') return undefined;
  return isDecided(disputeState) ? 'resolved' : 'running';
}

/** The platform has decided, and sends the money where it belongs. The dispute is over once that has arrived. */
export const isBeingPaidOut = ({ disputeState }: Appointment): boolean => ['decided', 'finance_processing'].includes(disputeState);

/** How the appointment stands. While the platform decides, its own state says what nobody can do. */
export const standingText = (appointment: Appointment): string =>
  disputeStandingOf(appointment) === 'running' ? '争议处理中' : appointmentStateLabel(appointment.state);

/** Who has to act next, and how. */
export function nextResponsibilityText(appointment: Appointment): string {
  const { state, negotiation, reviewTime, nextAction, deadline } = appointment;
  if (disputeStandingOf(appointment) === 'running') return isBeingPaidOut(appointment) ? '平台按裁决退款和结算' : '平台裁决预约争议';
  if (negotiation?.status === 'pending') return negotiation.isMine ? '等待对方答复协商退款方案' : '答复对方的协商退款方案';
  if (state === 'completed' && reviewTime) return '业务已闭环';
  const text = appointmentStateOf(state)?.next ?? (nextAction || '等待服务端更新责任人');
  return deadline?.isOverdue ? `${text}，已超期` : text;
}
