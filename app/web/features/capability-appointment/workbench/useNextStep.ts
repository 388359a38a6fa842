import { remainingText, useAppointmentCountdown } from '#web/features/capability-appointment/appointmentDeadline.ts';
import { type AppointmentAction, isTerminalAppointmentState } from '#web/features/capability-appointment/appointmentLabels.ts';
import { nextResponsibilityText } from '#web/features/capability-appointment/appointmentProgress.ts';
import type { Appointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import type { RecordStep } from '#web/shared/ui/RecordPage.tsx';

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

/** Who has to act next on an appointment, and until when. Nothing once it is over. */
export function useNextStep(appointment: Appointment): RecordStep | undefined {
  const { allowed, state, deadline, extraDays } = appointment;
  const seconds = useAppointmentCountdown(deadline);
  const own = ownSteps.find(([action]) => allowed.has(action));
  if (!own && isTerminalAppointmentState(state)) return undefined;
  const title = own?.[1] ?? nextResponsibilityText(appointment);
  if (!deadline) return { title };
  const isLate = deadline.isOverdue || seconds === 0;
  const limit = [`截止 ${timeText(deadline.at)}`, deadline.consequence].filter(Boolean).join(' · ');
  return {
    title,
    text: allowed.has('extend_accept') ? `${limit}还没验收也不用急：验收期可延长一次，最多再加 ${extraDays} 天。` : limit,
    left: { text: remainingText(deadline, seconds), isOver: isLate },
    isLate,
  };
}
