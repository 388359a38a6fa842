import { asRecord, isSet, pickNumber, pickText, recordOrEmpty, rowsOf, textsOf } from '#web/shared/api/answerReaders.ts';
import { validOrderId } from './serviceOrderIds.ts';

export type ServiceOrderRefund = Readonly<ReturnType<typeof toOrderRefund>>;
export type ServiceOrderDispute = Readonly<ReturnType<typeof toOrderDispute>>;

/** The orders that wait for the user, with what they wait for. One id that cannot be right makes the labels of all unsure. */
export function toOrderTodo(answer: unknown) {
  const todo = recordOrEmpty(answer);
  const items = [todo.buyer, todo.seller].flatMap((side) => rowsOf(recordOrEmpty(side).items));
  return { total: pickNumber(todo, 'total') ?? 0, labels: labelsOf(items) };
}

function labelsOf(items: readonly ReturnType<typeof recordOrEmpty>[]): ReadonlyMap<string, string> {
  try {
    return new Map(items.map((item) => [validOrderId(item.serviceOrderId), pickText(item, 'label')]));
  } catch {
    return new Map();
  }
}

export function toCheckoutReadiness(answer: unknown) {
  const row = recordOrEmpty(answer);
  return { isAvailable: row.paymentAvailable === true, reason: pickText(row, 'reason') };
}

export function toCheckout(answer: unknown) {
  const row = recordOrEmpty(answer);
  return { isPaid: isSet(row, 'alreadyPaid', 'paymentVerified'), codeUrl: pickText(row, 'codeUrl') };
}

export function toOrderRefund(answer: unknown) {
  const row = recordOrEmpty(answer);
  const refund = asRecord(row.refund);
  return {
    refund: refund && {
      kind: pickText(refund, 'kind'),
      amount: pickText(refund, 'amount'),
      isPartial: isSet(refund, 'partial'),
      isRefunded: isSet(refund, 'refunded'),
      message: pickText(refund, 'message'),
      /** Of a payment that was only tried out. */
      isSimulated: isSet(refund, 'simulated'),
      outRefundNo: pickText(refund, 'outRefundNo'),
    },
    deliveryDeadlineAt: pickNumber(row, 'deliveryDeadlineAt'),
    isDelivered: isSet(row, 'delivered'),
    canOverdueRefund: isSet(row, 'canOverdueRefund'),
    canSellerUnable: isSet(row, 'canSellerUnable'),
    graceHours: pickNumber(row, 'graceHours'),
  };
}

export function toOrderDispute(answer: unknown) {
  const row = recordOrEmpty(answer);
  const decision = asRecord(row.decision);
  return {
    exists: isSet(row, 'exists'),
    state: pickText(row, 'state'),
    stateText: pickText(row, 'stateText'),
    isMine: isSet(row, 'openedByMe'),
    reason: pickText(row, 'reason'),
    evidenceDeadlineAt: pickNumber(row, 'evidenceDeadlineAt'),
    decisionDueAt: pickNumber(row, 'decisionDueAt'),
    decision: decision && { summary: pickText(decision, 'summary'), reason: pickText(decision, 'reason') },
    refundMessage: pickText(recordOrEmpty(row.refund), 'message'),
    evidence: rowsOf(row.evidence).map((item) => ({
      id: pickText(item, 'evidenceId'),
      isSystem: isSet(item, 'system'),
      ...textsOf(item, 'side', 'description', 'fileUrl', 'createTime'),
    })),
    canSubmitEvidence: isSet(row, 'canSubmitEvidence'),
    canWithdraw: isSet(row, 'canWithdraw'),
  };
}
