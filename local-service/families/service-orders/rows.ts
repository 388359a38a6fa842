import { timeText } from '#local-service/core/clock.ts';
import { priceText, yuanText } from '#local-service/core/money.ts';
import type { Appointment } from '#local-service/families/capabilities/bookings.ts';
import type { Attachment } from '#local-service/families/files.ts';
import {
  type Case,
  decisionTime,
  evidenceTime,
  graceHours,
  hasStalled,
  isOverdue,
  isRunning,
  isUnderWay,
  openCaseOf,
  openRevisionOf,
  quoteOf,
  type ServiceOrder,
  stallHours,
} from './records.ts';

/** How an order reads for whoever asks. Its times are seconds. */

const seconds = (at: number | undefined) => at && Math.floor(at / 1_000);
const base = '/app-api/vizid/app/aiagent/service-order';

export function orderRow(order: ServiceOrder) {
  const { id, version, status, closing, buyerId, sellerId, listing, requirement, inputs, quotes, confirmedAt, payment } = order;
  const quote = quoteOf(order);
  return {
    id,
    version,
    status,
    closeReason: closing?.reason,
    closeNote: closing?.note,
    buyerUserId: buyerId,
    sellerUserId: sellerId,
    listingId: listing.id,
    title: listing.title,
    requirement,
    executionType: listing.agent.executionType,
    externalInputs: inputs,
    quotes: quotes.toReversed().map((one) => ({
      quoteVersion: one.version,
      amount: yuanText(one.cents),
      validUntil: seconds(one.validUntil),
      deliveryDays: one.deliveryDays,
      includedRevisions: one.includedRevisions,
      acceptanceCriteria: one.acceptanceCriteria,
    })),
    quoteVersion: quote?.version,
    quoteAmount: quote && yuanText(quote.cents),
    quoteDeadlineAt: status === 'requested' ? seconds(order.quoteUntil) : undefined,
    paymentDeadlineAt: status === 'awaiting_payment' ? seconds(order.payUntil) : undefined,
    frozenSnapshot: confirmedAt ? { confirmedAt: seconds(confirmedAt) } : undefined,
    paymentVerified: payment?.state === 'paid',
    refundStatus: refundWordOf(order),
    disputeStatus: openCaseOf(order) ? 'pending' : 'none',
    settlementStatus: settlementWordOf(order),
  };
}

/** What a user has bought, in one list with whatever else can be bought. */
export function purchasedRow(order: ServiceOrder) {
  const { id, listingId, title, status, refundStatus, disputeStatus, settlementStatus } = orderRow(order);
  return {
    ...{ id, recordKey: `order-${id}`, businessType: 'aiagent_service_order', listingId, title, summary: order.listing.summary },
    ...{ orderStatus: status, refundStatus, disputeStatus, settlementStatus },
    paymentAmount: yuanText(order.payment?.cents ?? 0n),
  };
}

export const purchasedAppointmentRow = ({ id, terms, state, order }: Appointment) => ({
  ...{ id, recordKey: `appointment-${id}`, businessType: 'capability_appointment', title: order.about.title },
  ...{ summary: terms.packageDesc, orderStatus: state, paymentAmount: yuanText(order.cents) },
});

function refundWordOf({ refund, settlement }: ServiceOrder): string {
  if (!refund) return 'none';
  if (!refund.record.arrivedAt) return 'refunding';
  return settlement ? 'partially_refunded' : 'refunded';
}

const settlementWordOf = ({ settlement, cases }: ServiceOrder) =>
  settlement ? (cases.some(({ state }) => state === 'resolved') ? 'dispute_settled' : 'settled') : 'none';

export const executionsRow = ({ id, runs }: ServiceOrder) => ({
  serviceOrderId: id,
  executionAvailable: true,
  list: runs.toReversed().map((run) => ({
    executionId: run.id,
    attempt: run.attempt,
    technicalAttempt: run.technicalAttempt,
    status: run.status,
    result: run.result,
    createTime: timeText(run.createdAt),
    updateTime: timeText(run.changedAt),
  })),
});

export function deliveriesRow(order: ServiceOrder) {
  const { id, version, deliveries } = order;
  const autoAcceptAt = openRevisionOf(order) ? undefined : seconds(order.limit?.at);
  return {
    serviceOrderId: id,
    orderVersion: version,
    latestDeliveryVersion: deliveries.length,
    deliveryAvailable: true,
    list: deliveries.toReversed().map(({ id: deliveryId, version: deliveryVersion, summary, files, acceptance }) => ({
      deliveryId,
      deliveryVersion,
      status: acceptance ? 'accepted_pending_settlement' : 'submitted',
      summary,
      files: files.map(({ name }, index) => ({ index, name })),
      acceptanceId: acceptance?.id,
      acceptedAt: acceptance && timeText(acceptance.at),
      autoAcceptAt: deliveryVersion === deliveries.length ? autoAcceptAt : undefined,
    })),
  };
}

export function revisionsRow(order: ServiceOrder) {
  const included = order.status === 'paid' ? (quoteOf(order)?.includedRevisions ?? 0) : null;
  const used = order.revisions.length;
  return {
    revisionAvailable: true,
    includedRevisions: included,
    usedRevisions: used,
    remainingRevisions: included === null ? null : included - used,
    list: order.revisions.toReversed().map(({ id, round, delivery, instruction, status, run }) => ({
      revisionId: id,
      round,
      deliveryVersion: delivery.version,
      deliveryId: delivery.id,
      instruction,
      status,
      executionId: run?.id ?? null,
    })),
  };
}

const caseStatusOf = ({ state }: Case) => (state === 'withdrawn' || state === 'resolved' ? state : 'open');

export function casesRow(order: ServiceOrder, now: number) {
  return {
    caseAvailable: true,
    stalledRevisionDispute: hasStalled(order, now),
    revisionStallHours: stallHours,
    list: order.cases.toReversed().map((one) => ({
      caseId: one.id,
      type: 'dispute',
      status: caseStatusOf(one),
      reason: one.reason,
      deliveryVersion: one.delivery.version,
      deliveryId: one.delivery.id,
      actorUserId: one.actorId,
      createTime: timeText(one.at),
    })),
    events: order.caseEvents.map(({ caseId, type, reason, actorId, at }) => ({
      caseId,
      type,
      reason,
      actorUserId: actorId,
      createTime: timeText(at),
    })),
  };
}

export const caseEvidenceRow = ({ id }: ServiceOrder, frozen: Case) => ({
  caseId: frozen.id,
  serviceOrderId: id,
  type: 'dispute',
  status: caseStatusOf(frozen),
  deliveryVersion: frozen.delivery.version,
  deliveryId: frozen.delivery.id,
  summary: frozen.delivery.summary,
  files: frozen.delivery.files.map(({ name, mimeType, bytes, sha256 }: Attachment, index) => ({
    index,
    name,
    mimeType,
    byteSize: bytes.byteLength,
    sha256,
    downloadPath: `${base}/${id}/case/${frozen.id}/evidence/files/${index}`,
  })),
});

const stateTexts: Readonly<Record<Case['state'], string>> = {
  evidence_collecting: '双方举证中',
  evidence_closed: '证据已封存',
  decided: '已裁决，等待执行',
  resolved: '已按裁决执行',
  withdrawn: '已撤回',
};

export function disputeRow(order: ServiceOrder, viewerId: bigint) {
  const dispute = order.cases.findLast(({ state }) => state !== 'withdrawn');
  if (!dispute) return { exists: false };
  const { state, actorId, reason, at, decision, evidence } = dispute;
  return {
    exists: true,
    state,
    stateText: stateTexts[state],
    openedByMe: actorId === viewerId,
    reason,
    evidenceDeadlineAt: seconds(at + evidenceTime),
    decisionDueAt: seconds(at + decisionTime),
    decision: decision && {
      summary: `退还买家 ${priceText(decision.refunded)}`,
      reason: decision.reason,
    },
    refund: order.refund && { message: refundMessageOf(order) },
    evidence: evidence.map((item) => ({
      evidenceId: item.id,
      system: item.userId === undefined,
      side: item.userId === order.buyerId ? 'buyer' : 'seller',
      description: item.description,
      fileUrl: item.fileUrl,
      createTime: timeText(item.at).replace(' ', 'T'),
    })),
    canSubmitEvidence: state === 'evidence_collecting',
    canWithdraw: state === 'evidence_collecting' && actorId === viewerId,
  };
}

const refundMessageOf = ({ refund }: ServiceOrder) =>
  refund?.record.arrivedAt ? '退款已原路退回。' : '退款已提交微信，正在处理，请以到账为准。';

export function refundRow(order: ServiceOrder, viewerId: bigint, now: number) {
  const { refund, settlement, deliverUntil, deliveries, runs } = order;
  const isOpen = isUnderWay(order) && deliveries.length === 0 && !runs.some(isRunning);
  return {
    refund: refund && {
      kind: refund.kind,
      amount: yuanText(refund.record.cents),
      partial: settlement !== undefined,
      refunded: refund.record.arrivedAt !== undefined,
      message: refundMessageOf(order),
      outRefundNo: `RF${refund.record.id}`,
    },
    deliveryDeadlineAt: seconds(deliverUntil),
    delivered: deliveries.length > 0,
    canOverdueRefund: isOpen && viewerId === order.buyerId && isOverdue(order, now),
    canSellerUnable: isOpen && viewerId === order.sellerId,
    graceHours,
  };
}

export function settlementRow(order: ServiceOrder) {
  const { settlement, deliveries, version, id } = order;
  const acceptanceId = deliveries.findLast(({ acceptance }) => acceptance)?.acceptance?.id;
  // What a decision has settled was accepted by nobody.
  if (!settlement || !acceptanceId) return { settled: false, settlementAvailable: true, settlement: null };
  const { cents, fee } = settlement;
  return {
    settled: true,
    settlementAvailable: true,
    settlement: {
      serviceOrderId: id,
      status: 'settled',
      settled: true,
      externalTransfer: false,
      orderVersion: version,
      settlementId: settlement.id,
      acceptanceId,
      grossAmount: yuanText(cents),
      commissionRate: '0.05',
      commissionAmount: yuanText(fee),
      sellerAmount: yuanText(cents - fee),
    },
  };
}
