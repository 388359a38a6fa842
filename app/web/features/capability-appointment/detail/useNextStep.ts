import { remainingText, useAppointmentCountdown } from '#web/features/capability-appointment/appointmentDeadline.ts';
import { nextResponsibilityText, ownStepOf } from '#web/features/capability-appointment/appointmentProgress.ts';
import type { Appointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { isTerminalAppointmentState } from '#web/features/capability-appointment/appointmentStates.ts';
import type { RecordStep } from '#web/shared/ui/RecordPage.tsx';

/** Who has to act next on an appointment, and until when. Nothing once it is over. */
export function useNextStep(appointment: Appointment): RecordStep | undefined {
  const { allowed, state, deadline, extraDays } = appointment;
  const seconds = useAppointmentCountdown(deadline);
  const own = ownStepOf(appointment);
  if (!own && isTerminalAppointmentState(state)) return undefined;
  // To whoever waits, what others have to do must not read like an order.
  const title = own ?? nextResponsibilityText(appointment).replace(/^(?!等待)/, '等待');
  if (!deadline) return { title };
  // Who may cancel because of the delay reads so in the title.
  const consequence = allowed.has('overdue_cancel') ? '' : deadline.consequence;
  const limit = [`截止 ${deadline.at}`, consequence].filter(Boolean).join(' · ');
  return {
    title,
    text:
      deadline.kind === 'auto_accept' && allowed.has('extend_accept')
        ? `${limit}还没验收也不用急：验收期可延长一次，最多再加 ${extraDays} 天。`
        : limit,
    left: { text: remainingText(deadline, seconds), ms: deadline.isOverdue ? 0 : seconds * 1000 },
  };
}
