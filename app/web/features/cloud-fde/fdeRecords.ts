import { isSet, parsedRecord, pickNumber, pickText, type Row, readEach, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { type BusinessId, idOrEmpty } from '#web/shared/api/businessId.ts';
import { clampText } from '#web/shared/format/text.ts';

/** Whoever takes a need on carries it through as a case. Its price stands in points, of which a hundred are one yuan. */
export type FdeCase = ReturnType<typeof toFdeCase>;
export type FdeQuote = ReturnType<typeof toQuote>;
export type FdeCaseRefund = ReturnType<typeof toCaseRefund>;
export type FdeHome = ReturnType<typeof toFdeHome>;
export type FdePoints = ReturnType<typeof toPoints>;
export type FdeHandoff = ReturnType<typeof toHandoff>;
export type FdeOpenNeed = ReturnType<typeof toOpenNeed>;
export type FdePointsPreview = ReturnType<typeof toPointsPreview>;
export type FdeReception = ReturnType<typeof toReception>;
export type FdeCaseRow = ReturnType<typeof toCaseRow>;
export type FdeReceptionQueueEntry = ReturnType<typeof toQueueEntry>;

export function toFdeCase(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    ...toCaseRow(row),
    /** Every write about the case quotes it. */
    version: pickNumber(row, 'version') ?? 0,
    goal: pickText(row, 'goal'),
    isOwner: isSet(row, 'isOwner'),
    isProvider: isSet(row, 'isProvider'),
    /** Empty while nobody has taken the case. */
    providerName: pickText(recordOrEmpty(row.provider), 'nickname'),
    /** The plan as it stands; undefined while there is none. */
    quote: quoteIn(row.quote_json),
    /** The last plan that the client has confirmed. */
    agreed: quoteIn(row.agreed_json),
    reservedPoints: pickNumber(row, 'reserved_points') ?? 0,
    chargePoints: pickNumber(row, 'charge_points') ?? 0,
    refundedPoints: pickNumber(row, 'refunded_points') ?? 0,
    netChargePoints: pickNumber(row, 'net_charge_points') ?? 0,
    netProviderPoints: pickNumber(row, 'net_provider_points') ?? 0,
    /** Until the platform has decided on a refund, nothing that changes the price may happen. */
    isRefundPending: pickText(row, 'refund_pending_id') !== '',
    refunds: readEach(toCaseRefund)(row.refunds),
  };
}

/** What every list says of a case. */
export const toCaseRow = (row: Row) => ({
  id: idOrEmpty(row.id),
  title: pickText(row, 'title'),
  state: pickText(row, 'state'),
  /** The private project that the case was organised into. */
  taskId: idOrEmpty(row.task_id),
});

/** What a case is called within a text. */
export const caseNameOf = ({ title }: Pick<FdeCaseRow, 'title'>): string => `「${clampText(title, '', 40)}」`;

function quoteIn(value: unknown): FdeQuote | undefined {
  const row = parsedRecord(value);
  return Object.keys(row).length > 0 ? toQuote(row) : undefined;
}

const toQuote = (row: Row) => ({
  plan: pickText(row, 'plan'),
  acceptance: pickText(row, 'acceptance'),
  includedTeaching: pickText(row, 'includedTeaching'),
  followupPlan: pickText(row, 'followupPlan'),
  servicePoints: pickNumber(row, 'servicePoints') ?? 0,
  executionPoints: pickNumber(row, 'executionPoints') ?? 0,
  budgetCap: pickNumber(row, 'budgetCap') ?? 0,
  demoBatch: pickText(row, 'demoBatch'),
});

const toCaseRefund = (row: Row) => ({
  id: idOrEmpty(row.id),
  state: pickText(row, 'state'),
  requestedPoints: pickNumber(row, 'requested_points') ?? 0,
  requestReason: pickText(row, 'request_reason'),
  reviewReason: pickText(row, 'review_reason'),
});

export function toFdeHome(answer: unknown) {
  const row = recordOrEmpty(answer);
  const rules = recordOrEmpty(recordOrEmpty(row.policy).rules);
  return {
    certification: toCertification(recordOrEmpty(row.certification)),
    rules: {
      acceptedCertificates: readList(rules.acceptedCertificates).filter((name) => typeof name === 'string'),
      pointsPerYuan: pickNumber(rules, 'pointsPerYuan'),
      /** Income may be redeemed to the wallet. */
      exchangeEnabled: isSet(rules, 'exchangeEnabled'),
      /** Spendable points may be bought from the wallet. */
      purchaseEnabled: isSet(rules, 'purchaseEnabled'),
    },
    cases: readEach((one) => ({
      ...toCaseRow(one),
      providerId: idOrEmpty(one.provider_id),
      demoBatch: quoteIn(one.quote_json)?.demoBatch ?? '',
    }))(row.cases),
    points: toPoints(recordOrEmpty(row.points)),
    handoffs: readEach(toHandoff)(row.handoffs),
  };
}

const toCertification = (row: Row) => ({
  eligible: isSet(row, 'eligible'),
  externalStatus: pickText(row, 'external_status'),
  externalExpires: pickText(row, 'external_expires'),
  platformStatus: pickText(row, 'platform_status'),
  platformExpires: pickText(row, 'platform_expires'),
  reviewNote: pickText(row, 'review_note'),
  version: pickNumber(row, 'version') ?? 0,
});

/** What may be spent and what was earned are two balances. */
const toPoints = (row: Row) => ({
  available: pickNumber(row, 'available') ?? 0,
  reserved: pickNumber(row, 'reserved') ?? 0,
  earned: pickNumber(row, 'earned') ?? 0,
  pendingEarnings: pickNumber(row, 'pending_earnings') ?? 0,
  pendingRelease: pickNumber(row, 'pending_release') ?? 0,
  refundHold: pickNumber(row, 'refund_hold') ?? 0,
  /** Refunded service income that is still to be paid back. */
  refundDebt: pickNumber(row, 'refund_debt') ?? 0,
  purchases: readEach((purchase) => ({
    id: idOrEmpty(purchase.id),
    purchasedPoints: pickNumber(purchase, 'purchased_points') ?? 0,
    /** In yuan, as the service writes it. */
    cashAmount: pickText(purchase, 'cash_amount'),
    remainingPoints: pickNumber(purchase, 'remaining_points') ?? 0,
    refundedPoints: pickNumber(purchase, 'refunded_points') ?? 0,
    refundablePoints: pickNumber(purchase, 'refundable_points') ?? 0,
  }))(row.purchases),
  ledger: readEach((entry) => ({
    id: idOrEmpty(entry.id),
    kind: pickText(entry, 'kind'),
    points: pickNumber(entry, 'points') ?? 0,
    cashAmount: pickText(entry, 'cash_amount'),
    bizRef: pickText(entry, 'biz_ref'),
  }))(row.ledger),
});

/** A change of the provider, for which the client, the provider and the successor have to agree. */
const toHandoff = (row: Row) => ({
  id: idOrEmpty(row.id),
  version: pickNumber(row, 'version') ?? 0,
  title: pickText(row, 'title'),
  reason: pickText(row, 'reason'),
  ownerAccepted: isSet(row, 'owner_accepted'),
  currentAccepted: isSet(row, 'current_accepted'),
  incomingAccepted: isSet(row, 'incoming_accepted'),
});

/** A need that nobody has taken on. */
export const toOpenNeed = (row: Row) => ({
  id: idOrEmpty(row.id),
  title: pickText(row, 'title'),
  version: pickNumber(row, 'version') ?? 0,
});

export const toLearningItem = (row: Row) => ({ id: idOrEmpty(row.id), kind: pickText(row, 'kind'), content: pickText(row, 'content') });

export function toPointsPreview(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    points: pickNumber(row, 'points') ?? 0,
    /** In yuan, as the service writes it. */
    amount: pickText(row, 'amount'),
    /** The confirming write quotes it, so that nobody pays by other rules than those they saw. */
    policyVersion: row.policyVersion,
  };
}

/** The side of a conversation that concerns the cloud FDE. */
export function toReception(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    customerId: idOrEmpty(row.owner_id),
    customerName: pickText(row, 'customerName'),
    /** Empty while nobody has received the customer. */
    providerId: idOrEmpty(row.provider_id),
    isProvider: isSet(row, 'isProvider'),
    mayOrganise: isSet(row, 'isProvider') && row.canOrganize !== false,
    version: pickNumber(row, 'version') ?? 0,
    cases: readEach(toCaseRow)(row.cases),
  };
}

export const toQueueEntry = (row: Row) => ({
  conversationId: idOrEmpty(row.conversation_id),
  customerName: pickText(row, 'customer_name'),
  version: pickNumber(row, 'version') ?? 0,
});

export const caseIdIn = (answer: unknown, ...names: string[]): BusinessId | '' => idOrEmpty(pickText(recordOrEmpty(answer), ...names));
