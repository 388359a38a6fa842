import { createHash } from 'node:crypto';
import { timeText } from '#local-service/core/clock.ts';
import { yuanText } from '#local-service/core/money.ts';
import { type Appointment, allowedIn, type DeadlineKind, extraDays, type Negotiation, openNegotiationOf, type Side } from './bookings.ts';

/** How an appointment reads for whoever asks. */

const limits: Readonly<Record<DeadlineKind | 'negotiation', readonly [title: string, consequence: string]>> = {
  payment: ['请在时限内完成付款', '到期未付款，预约自动取消。'],
  provider_confirm: ['等待服务者确认接单', '到期未处理，预约终止并全额退款。'],
  reschedule_reply: ['等待需求方答复新的预约时间', '到期未答复，保持原预约时间。'],
  delivery: ['等待服务者按约定提交交付', '超期后需求方可以取消并全额退款。'],
  supplement: ['等待服务者补充交付新版本', '超期后需求方可以取消并全额退款。'],
  negotiation: ['等待答复协商退款方案', '到期未答复，视为放弃本次协商。'],
  auto_accept: ['等待需求方核对当前交付', '到期未处理，系统将代为验收并向服务者放款。'],
};

const hashOf = (value: object) => createHash('sha256').update(JSON.stringify(value)).digest('hex');
const whenTold = (at: number | undefined) => at && timeText(at);

interface Viewer {
  readonly viewerId: bigint;
  readonly side: Side;
  readonly now: number;
  readonly nameOf: (userId: bigint) => string | undefined;
  readonly conversationId?: bigint;
}

export function appointmentRow(appointment: Appointment, { viewerId, side, now, nameOf, conversationId }: Viewer) {
  const { id, capability, requesterId, providerId, terms, order, state, deliveries, reschedule, termination, dispute, review } =
    appointment;
  const latest = deliveries.at(-1);
  const negotiation = appointment.negotiations.at(-1);
  return {
    appointmentId: id,
    capabilityId: capability.id,
    capabilityName: order.about.title,
    servicePackageName: terms.packageName,
    viewerRole: side,
    requesterUserId: requesterId,
    requesterName: nameOf(requesterId),
    providerUserId: providerId,
    providerName: nameOf(providerId),
    contactName: appointment.contactName,
    contactMobile: appointment.contactMobile,
    message: appointment.message,
    serviceMode: appointment.serviceMode,
    expectedTime: appointment.expectedTime,
    originalExpectedTime: reschedule && appointment.expectedTime,
    createTime: timeText(appointment.createdAt),
    updateTime: timeText(appointment.changedAt),

    workflowState: state,
    status: state,
    allowedActions: allowedIn({ appointment, side, userId: viewerId, now }),
    workflowVersion: appointment.version,
    deadline: deadlineRow(appointment, now),
    serviceTerms: { ...terms, revisionUsed: appointment.revisionUsed },

    paymentAmount: yuanText(order.cents),
    paymentStatus: paymentCodeOf(appointment),
    paymentOrderId: order.id,
    settlementStatus: moneyWordOf(appointment),
    settlement: appointment.settlement && settlementRow(appointment),
    refundId: appointment.refund?.record.id,
    refundStatus: appointment.refund && refundWordOf(appointment),

    rescheduleFromStatus: reschedule?.from,
    rescheduleDecision: reschedule && 'pending',
    proposedExpectedTime: reschedule?.time,
    rescheduleReason: reschedule?.reason,
    rescheduleProposedTime: whenTold(reschedule?.at),

    currentDeliveryVersion: deliveries.length,
    latestDelivery: latest && {
      deliveryVersion: deliveries.length,
      deliveryNote: latest.note,
      evidenceJson: JSON.stringify(latest.evidence),
      evidenceHash: hashOf(latest),
      createTime: timeText(latest.at),
    },
    supplementRequestNote: appointment.supplementRequest,
    acceptExtension: { extraDays, used: appointment.isExtended },

    terminationType: termination?.type,
    terminationReasonCode: termination?.code,
    terminationReason: termination?.reason,
    terminatedTime: whenTold(termination?.at),
    negotiation: negotiation && negotiationRow(appointment, negotiation, viewerId),
    activeDisputeId: dispute && dispute.state !== 'withdrawn' ? dispute.id : undefined,
    disputeState: dispute && (dispute.state === 'resolved' ? resolvedWordOf(appointment) : dispute.state),

    reviewTime: whenTold(review?.at),
    reviewRating: review?.rating,
    reviewContent: review?.content,
    conversationId,
  };
}

/** While somebody is asked for an answer about the money, that alone has a limit. */
function deadlineRow(appointment: Appointment, now: number) {
  const until = openNegotiationOf(appointment)?.until;
  const { kind, at } = until
    ? { kind: 'negotiation' as const, at: until }
    : { kind: appointment.deadline?.kind, at: appointment.deadline?.limit.at };
  if (!kind || !at) return undefined;
  const [title, consequence] = limits[kind];
  const remainingSeconds = Math.max(0, Math.floor((at - now) / 1000));
  return { kind, at: timeText(at), remainingSeconds, overdue: at <= now, title, consequence };
}

const resolvedWordOf = ({ dispute }: Appointment) =>
  dispute?.decision?.refund === dispute?.cents ? 'resolved_full_refund' : 'resolved_split';

/** The platform has decided a dispute, and money is on its way back. */
const isBeingPaidOut = ({ dispute }: Appointment) => dispute?.state === 'finance_processing';

function paymentCodeOf(appointment: Appointment): number {
  const { order, state, refund, settlement } = appointment;
  if (order.state !== 'paid') return state === 'cancelled' ? 4 : 0;
  if (isBeingPaidOut(appointment)) return 2;
  if (!refund) return 1;
  if (!refund.reconciledAt) return 2;
  return settlement ? 5 : 3;
}

function moneyWordOf(appointment: Appointment): string {
  const { order, state, refund, settlement } = appointment;
  if (order.state !== 'paid') return state === 'cancelled' ? 'cancelled' : 'unpaid';
  if (isBeingPaidOut(appointment) || (refund && !refund.reconciledAt)) return 'refunding';
  if (settlement) return 'settled';
  return refund ? 'refunded' : 'locked';
}

/** A refund is done when the channel has paid it out and the platform's own books agree. */
const refundWordOf = ({ refund }: Appointment) =>
  refund?.reconciledAt ? 'refunded' : refund?.record.arrivedAt ? 'channel_succeeded_reconciling' : 'processing';

export function negotiationRow({ order, requesterId }: Appointment, negotiation: Negotiation, viewerId: bigint) {
  const { id, proposerId, cents, reason, at, until, status, decidedAt, decisionReason } = negotiation;
  return {
    id,
    status,
    proposedByMe: proposerId === viewerId,
    proposerRole: proposerId === requesterId ? 'requester' : 'provider',
    refundAmount: yuanText(cents),
    paidAmountFen: Number(order.cents),
    refundAmountFen: Number(cents),
    reason,
    createTime: timeText(at),
    expiresAt: timeText(until),
    decidedTime: whenTold(decidedAt),
    decisionReason,
  };
}

export function settlementRow({ settlement, refund }: Appointment) {
  if (!settlement) return undefined;
  const { record, type } = settlement;
  const { id, cents, fee, incomeId, feeId, at } = record;
  return {
    // What is settled: without the part that goes back.
    originalAmount: yuanText(cents),
    providerAmount: yuanText(cents - fee),
    commissionAmount: yuanText(fee),
    refundAmount: yuanText(refund?.record.cents ?? 0n),
    settlementStatus: 'settled',
    settlementType: type,
    commissionRate: 0.05,
    providerLedgerId: incomeId,
    commissionLedgerId: feeId,
    settledTime: timeText(at),
    settlementHash: hashOf({ id: String(id), cents: String(cents) }),
  };
}

export function refundRow(appointment: Appointment) {
  const { order, refund, termination } = appointment;
  if (!refund) return undefined;
  const { record, reason, requestKey, reconciledAt } = refund;
  const { id, cents, acceptedAt, arrivedAt } = record;
  return {
    refundId: id,
    outRefundNo: `RF${id}`,
    externalRefundId: arrivedAt && `WX${id}`,
    paymentOrderId: order.id,
    refundStatus: refundWordOf(appointment),
    channelRefundStatus: arrivedAt ? 'success' : 'processing',
    reconciliationStatus: reconciledAt ? 'reconciled' : undefined,
    refunded: reconciledAt !== undefined,
    paymentAmount: yuanText(order.cents),
    requestedAmount: yuanText(cents),
    refundAmount: yuanText(cents),
    feeAmount: '0.00',
    reason: reason ?? termination?.reason,
    requestKey,
    requestTime: timeText(acceptedAt),
    channelAcceptedTime: timeText(acceptedAt),
    channelSucceededTime: whenTold(arrivedAt),
    reconciledTime: whenTold(reconciledAt),
    updateTime: timeText(reconciledAt ?? arrivedAt ?? acceptedAt),
  };
}
