import { onTestFinished, test, vi } from 'vitest';
import { tryLookAlikes } from '#web/testLookAlikes.ts';
import { createAppointmentController, type DetailAction } from './appointmentController.ts';
import type { DetailInputs } from './detailInputs.ts';

/** One step of an appointment. */
interface Step {
  readonly before?: object;
  readonly typed?: Partial<DetailInputs>;
  /** How the appointment reads afterwards. */
  readonly made: object;
  readonly others?: readonly object[];
}

const reason = '一些具体的原因';
const soon = '2999-01-08T10:00';
const moved = { workflowState: 'reschedule_proposed', expectedTime: '2999-01-02 09:00', proposedExpectedTime: '2999-01-08 10:00:00' };
const stayed = { workflowState: 'confirmed', expectedTime: '2999-01-02 09:00' };
const proposal = { id: 19, status: 'pending', refundAmount: '30' };
const decided = (fields: object) => ({ workflowState: 'confirmed', negotiation: { ...proposal, ...fields } });
const ended = (terminationType: string, fields: object = {}) => ({ workflowState: 'refund_pending', terminationType, ...fields });
const unanswered = { workflowState: 'awaiting_provider' };
const endedByOther = ended('negotiated', { terminationReason: reason });

/** All but what is only read, and what leaves nothing that can be read. */
const steps: Readonly<Record<Exclude<DetailAction, 'view_settlement' | 'invite_members'>, Step>> = {
  confirm: { made: { workflowState: 'delivering' }, others: [endedByOther] },
  reject: {
    typed: { rejectCode: 'other', rejectReason: reason, isAgreed: true },
    made: ended('provider_reject', { terminationReasonCode: 'other', terminationReason: reason }),
    others: [endedByOther],
  },
  propose_reschedule: {
    typed: { newTime: soon, rescheduleReason: reason },
    made: { ...moved, rescheduleReason: reason, rescheduleProposedTime: '2999-01-01 10:00:00' },
    others: [{ ...moved, proposedExpectedTime: '2999-01-09 10:00', rescheduleReason: reason, rescheduleProposedTime: '2999-01-01 10:00' }],
  },
  accept_reschedule: { before: moved, made: { ...stayed, expectedTime: '2999-01-08 10:00' }, others: [stayed] },
  reject_reschedule: { before: moved, typed: { rescheduleRefusal: reason }, made: stayed, others: [{ ...stayed, expectedTime: soon }] },
  withdraw_reschedule: { before: moved, made: stayed, others: [{ ...stayed, expectedTime: soon }] },
  deliver: {
    typed: { deliveryNote: '首版完成', versionNote: '只改了标题', attachments: 'https://f.example/a.pdf', verification: '已验证' },
    made: {
      workflowState: 'delivered',
      currentDeliveryVersion: 1,
      latestDelivery: {
        deliveryNote: '首版完成',
        evidenceJson: {
          attachmentUrls: ['https://f.example/a.pdf'],
          evidenceItems: [{ id: 'evidence-1000', type: 'note', label: '交付验证说明', value: '已验证' }],
          versionNote: '只改了标题',
        },
      },
    },
  },
  request_supplement: {
    before: { workflowState: 'delivered' },
    typed: { supplement: reason },
    made: { workflowState: 'supplement_requested', supplementRequestNote: reason },
  },
  accept: {
    before: { workflowState: 'delivered' },
    typed: { checkedVersion: 0 },
    made: { workflowState: 'completed' },
    others: [endedByOther],
  },
  extend_accept: { before: { workflowState: 'delivered' }, made: { acceptExtension: { used: true } }, others: [endedByOther] },
  review: {
    before: { workflowState: 'completed' },
    typed: { rating: '4', review: '准时又细致' },
    made: { workflowState: 'completed', reviewRating: 4, reviewContent: '准时又细致' },
  },
  propose_refund: {
    typed: { refundAmount: '30', refundReason: reason },
    made: decided({ id: 20, proposedByMe: true, reason }),
    others: [decided({ id: 20, proposedByMe: false, reason })],
  },
  accept_refund_proposal: {
    before: { negotiation: { ...proposal, paidAmountFen: 10_000, refundAmountFen: 3_000 } },
    typed: { isAgreed: true },
    made: decided({ status: 'accepted' }),
    others: [decided({ status: 'expired' }), decided({ id: 20, status: 'accepted' })],
  },
  reject_refund_proposal: {
    before: { negotiation: proposal },
    typed: { refundRefusal: reason },
    made: decided({ status: 'rejected', decisionReason: reason }),
    others: [decided({ status: 'withdrawn' })],
  },
  withdraw_refund_proposal: {
    before: { negotiation: proposal },
    made: decided({ status: 'withdrawn' }),
    others: [decided({ status: 'accepted' })],
  },
  cancel: {
    typed: { cancelReason: reason, isAgreed: true },
    made: ended('requester_cancel', { terminationReason: reason }),
    others: [endedByOther],
  },
  overdue_cancel: {
    typed: { overdueNote: reason, isAgreed: true },
    made: ended('overdue_cancel', { terminationReason: reason }),
    others: [endedByOther],
  },
  terminate: {
    typed: { terminateCode: 'other', terminateReason: reason, isAgreed: true },
    made: ended('provider_terminate', { terminationReasonCode: 'other', terminationReason: reason }),
    others: [endedByOther],
  },
  mock_provider_confirm: { before: unanswered, made: { workflowState: 'confirmed' }, others: [endedByOther] },
  mock_provider_reject: {
    before: unanswered,
    typed: { mockReason: reason, isAgreed: true },
    made: ended('provider_reject', { terminationReason: reason }),
    others: [endedByOther],
  },
};

test.each(Object.entries(steps))('nothing but what it leaves passes for a lost “%s”', (action, { before, typed = {}, made, others }) => {
  // A piece of evidence is named after the hour.
  vi.useFakeTimers({ toFake: ['Date'], now: 1000 });
  onTestFinished(() => void vi.useRealTimers());
  const detail = { viewerRole: 'requester', workflowState: 'confirmed', paymentAmount: '100', paymentStatus: 1, ...before };
  return tryLookAlikes<object>({
    made,
    isSingle: true,
    ...(others && { others }),
    answer: (after) => (after ? { ...detail, ...after } : { ...detail, allowedActions: [action] }),
    async write() {
      const controller = createAppointmentController('1024');
      await controller.refresh();
      controller.edit(typed);
      return controller.perform(action as DetailAction);
    },
  });
});
