import type { ComponentType } from 'react';
import type { DialogProps } from './AppointmentDialog.tsx';
import { CancelDialog, MockRejectDialog, OverdueCancelDialog, RejectDialog, TerminateDialog } from './EndingDialogs.tsx';
import { AcceptRefundDialog, ProposeRefundDialog, RejectRefundDialog, WithdrawRefundDialog } from './RefundProposalDialogs.tsx';
import {
  AcceptRescheduleDialog,
  ExtendAcceptDialog,
  ProposeRescheduleDialog,
  RejectRescheduleDialog,
  WithdrawRescheduleDialog,
} from './RescheduleDialogs.tsx';

/** The actions that are decided in a dialog. */
export const appointmentDialogs = {
  reject: RejectDialog,
  propose_reschedule: ProposeRescheduleDialog,
  accept_reschedule: AcceptRescheduleDialog,
  reject_reschedule: RejectRescheduleDialog,
  withdraw_reschedule: WithdrawRescheduleDialog,
  cancel: CancelDialog,
  overdue_cancel: OverdueCancelDialog,
  terminate: TerminateDialog,
  extend_accept: ExtendAcceptDialog,
  propose_refund: ProposeRefundDialog,
  accept_refund_proposal: AcceptRefundDialog,
  reject_refund_proposal: RejectRefundDialog,
  withdraw_refund_proposal: WithdrawRefundDialog,
  mock_provider_reject: MockRejectDialog,
} satisfies Record<string, ComponentType<DialogProps>>;

export type AppointmentDialogKey = keyof typeof appointmentDialogs;
export const isDialogKey = (action: string): action is AppointmentDialogKey => Object.hasOwn(appointmentDialogs, action);
