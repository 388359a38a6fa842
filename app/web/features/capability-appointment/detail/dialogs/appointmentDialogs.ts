import { endingDialogs } from './EndingDialogs.tsx';
import { refundProposalDialogs } from './RefundProposalDialogs.tsx';
import { rescheduleDialogs } from './RescheduleDialogs.tsx';

/** The actions that are decided in a dialog. */
export const appointmentDialogs = { ...endingDialogs, ...refundProposalDialogs, ...rescheduleDialogs };

type AppointmentDialogKey = keyof typeof appointmentDialogs;
export const isDialogKey = (action: string): action is AppointmentDialogKey => Object.hasOwn(appointmentDialogs, action);
