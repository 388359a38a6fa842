import { labelIn, reasonCodeLabel } from '#web/features/capability-appointment/appointmentLabels.ts';
import { appointmentPath } from '#web/features/capability-appointment/appointmentLinks.ts';
import type { Appointment, AppointmentSettlement } from '#web/features/capability-appointment/appointmentRecords.ts';
import { appointmentStateOf } from '#web/features/capability-appointment/appointmentStates.ts';
import { serviceModes } from '#web/features/capability-appointment/booking/bookingForm.ts';
import { refundWords } from '#web/features/capability-appointment/refundWords.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import { serviceNow } from '#web/shared/api/serviceClock.ts';
import { formatBeijingTime } from '#web/shared/format/serviceTime.ts';
import { stateInWords } from '#web/shared/format/statusLabels.ts';
import { statusWord } from '#web/shared/format/text.ts';
import { negotiationSplitText } from './refundProposals.ts';

/** How the page of an appointment says what the service means. */

const optionsOf = (...codes: readonly string[]) => codes.map((code) => [code, reasonCodeLabel(code)] as const);

export const rejectReasonOptions = optionsOf('time_conflict', 'scope_mismatch', 'capacity', 'other');
export const terminateReasonOptions = optionsOf('capacity', 'scope_mismatch', 'provider_unavailable', 'other');

export const serviceModeText = labelIn(serviceModes, (word) => stateInWords(word, '双方待约定'));

export const disputeStateText = labelIn(
  { resolved_full_refund: '已裁决 · 全额退款', resolved_split: '已裁决 · 按裁决结算' },
  () => '处理中',
);

export const settlementTypeLabel = labelIn(
  { accept: '需求方验收', auto_accept: '系统代验收', negotiated: '协商退款结算', decided: '平台裁决结算' },
  (word) => stateInWords(word, '待回读'),
);
export const settlementTypeNote = labelIn(
  {
    accept: '需求方确认验收后触发结算。',
    auto_accept: '验收期到期未处理，由系统代为验收并向服务者放款。',
    negotiated: '双方协商退款达成一致，按实付扣除退款后的余额结算。',
    decided: '平台已裁决争议，按实付扣除裁决退款后的余额结算。',
  },
  () => '结算方式以服务端回读为准。',
);
export const isNegotiatedSettlement = ({ type, refundAmount }: AppointmentSettlement): boolean =>
  type === 'negotiated' || Number(refundAmount) > 0;

const percent = new Intl.NumberFormat('zh-CN', { maximumFractionDigits: 2 });
export function commissionRateText(rate: number | undefined): string {
  if (rate === undefined) return '待回读';
  return `${percent.format(rate <= 1 ? rate * 100 : rate)}%`;
}

/** One word for how the refund stands; empty when there is none. */
export const appointmentRefundWord = ({ isRefunded, refundStatus }: Appointment): string =>
  isRefunded ? 'refunded' : statusWord(refundStatus);

const refundTexts: readonly (readonly [words: ReadonlySet<string>, text: string])[] = [
  [refundWords.requested, '退款申请已提交'],
  [new Set(['processing', 'channel_processing']), '支付渠道处理中'],
  [new Set(['accepted']), '支付渠道已受理'],
  [refundWords.reconciling, '渠道成功，账务核对中'],
  [refundWords.done, '退款完成'],
  [refundWords.stuck, '退款待人工核对'],
];
export const refundStatusText = (word: string): string =>
  refundTexts.find(([words]) => words.has(word))?.[1] ?? stateInWords(word, '等待读取');

/** What an early end means for the money. */
export const terminationDetailText = (appointment: Appointment): string =>
  appointmentStateOf(appointment.state)?.ending?.(negotiationSplitText(appointment.negotiation, appointment)) ?? '';

/** In an hour, as a field for a date and a time takes it. Appointments are agreed on in the service's hours. */
export const rescheduleMinimumTime = (): string =>
  formatBeijingTime(new Date(serviceNow() + 3_600_000))
    .slice(0, 16)
    .replace(' ', 'T');

/** The time that holds while another one is proposed. */
export const agreedTimeText = ({ originalExpectedTime, expectedTime }: Appointment): string =>
  originalExpectedTime || expectedTime || '原预约时间待服务端回读';
export const proposedTimeText = ({ proposedExpectedTime }: Appointment): string => proposedExpectedTime || '新预约时间待服务端回读';

/** Whom the viewer deals with. */
export function counterpartName({ viewerRole, ...appointment }: Appointment): string {
  return viewerRole === 'provider'
    ? appointment.requesterName || `需求方 #${appointment.requesterUserId || '待回读'}`
    : appointment.providerName || `服务者 #${appointment.providerUserId || '待回读'}`;
}

/** To the evidence room of the dispute that there is, or to where one is opened. */
export function disputePath({ id, allowed, activeDisputeId }: Appointment): string {
  return allowed.has('view_dispute') && activeDisputeId ? `/disputes/${pathPart(activeDisputeId)}` : `${appointmentPath(id)}/dispute`;
}
export const refundPath = ({ id }: Appointment): string => `${appointmentPath(id)}/refund`;
/** Whether there is a refund to look at. */
export const isRefundShown = ({ hasRefund, allowed }: Appointment): boolean => hasRefund || allowed.has('view_refund');
