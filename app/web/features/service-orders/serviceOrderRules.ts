import type { BusinessId } from '#web/shared/api/businessId.ts';
import { type OrderSide, runStateOf } from './orderStates.ts';
import { isSafeIntegerAtLeast } from './serviceOrderIds.ts';
import type {
  CaseKind,
  OrderWriteReceipt,
  ServiceCase,
  ServiceExecution,
  ServiceOrder,
  ServiceOrderCases,
  ServiceOrderDeliveries,
  ServiceOrderExecutions,
  ServiceOrderRevisions,
} from './serviceOrderRecords.ts';

/** Who may do what with a paid order, by the records as they were read. The rules answer no when the records do not belong together. */

/** The platform has decided how the money is shared: then nobody has accepted anything. */
export const isDecided = ({ settlementStatus }: ServiceOrder) => settlementStatus === 'dispute_settled';
/** Neither settled, nor disputed, nor on its way back. */
export const isUntouched = ({ refundStatus, disputeStatus, settlementStatus }: ServiceOrder) =>
  [refundStatus, disputeStatus, settlementStatus].every((status) => status === 'none');
export const isUnderWay = (order: ServiceOrder) => order.status === 'paid' && order.isPaid && order.version >= 0 && isUntouched(order);
const isReadWith = ({ id, version }: ServiceOrder, { serviceOrderId, orderVersion }: ServiceOrderDeliveries) =>
  id === serviceOrderId && version === orderVersion;
export const hasAccepted = ({ list }: ServiceOrderDeliveries) => list.some(({ status }) => status === 'accepted_pending_settlement');

/** Who is both sides of an order acts as its seller. */
export function sideOf({ sellerUserId, buyerUserId }: ServiceOrder, viewerId: BusinessId): OrderSide | undefined {
  if (viewerId === sellerUserId) return 'seller';
  return viewerId === buyerUserId ? 'buyer' : undefined;
}

export const latestDelivery = ({ list, latestVersion }: ServiceOrderDeliveries) => list.find(({ version }) => version === latestVersion);

export function deliveryActions(order: ServiceOrder, deliveries: ServiceOrderDeliveries, viewerId: BusinessId) {
  const isOpen =
    isUnderWay(order) &&
    isReadWith(order, deliveries) &&
    deliveries.isAvailable &&
    deliveries.latestVersion !== undefined &&
    !hasAccepted(deliveries);
  return { submit: isOpen && viewerId === order.sellerUserId, accept: isOpen && viewerId === order.buyerUserId };
}

/** An open revision keeps the buyer from accepting, and the seller from delivering anything but its own result. */
export function revisionDeliveryGate({ list: [newest] }: ServiceOrderRevisions, { list: [run] }: ServiceOrderExecutions) {
  if (!newest || newest.status === 'delivered') return { accept: true, submit: true };
  const isResult = newest.status === 'started' && newest.executionId === run?.id && run.status === 'result_ready';
  return { accept: false, submit: isResult };
}

export const resultReadyExecution = ({ serviceOrderId, list: [newest] }: ServiceOrderExecutions, orderId: BusinessId) =>
  serviceOrderId === orderId && newest?.status === 'result_ready' ? newest : undefined;

/** What one side can do about the delivery now. */
export function deliveryRights({ order, deliveries, executions, revisions }: AllRecords, viewerId: BusinessId) {
  const actions = deliveryActions(order, deliveries, viewerId);
  const gate = revisionDeliveryGate(revisions, executions);
  return {
    submit: actions.submit && gate.submit && resultReadyExecution(executions, order.id) !== undefined,
    accept: actions.accept && gate.accept && latestDelivery(deliveries)?.status === 'submitted',
  };
}

const mostTechnicalAttempts = 3;
/** A run that has failed as often as it may is not tried again. */
export const isUsedUp = ({ status, technicalAttempt }: ServiceExecution) =>
  status === 'failed' && technicalAttempt >= mostTechnicalAttempts;

export function executionAction(
  order: ServiceOrder,
  { serviceOrderId, isAvailable, list: [newest] }: ServiceOrderExecutions,
  viewerId: BusinessId,
): 'start' | 'invoke' | 'retry' | undefined {
  const side = sideOf(order, viewerId);
  if (!side || !isUnderWay(order) || !isAvailable || serviceOrderId !== order.id) return undefined;
  const isSeller = side === 'seller';
  if (!newest) return isSeller ? 'start' : 'invoke';
  const mayRetry = newest.status === 'failed' && isSafeIntegerAtLeast(newest.attempt, 1) && [1, 2].includes(newest.technicalAttempt);
  return isSeller && mayRetry ? 'retry' : undefined;
}

interface OrderRecords {
  readonly order: ServiceOrder;
  readonly deliveries: ServiceOrderDeliveries;
  readonly executions: ServiceOrderExecutions;
}
interface AllRecords extends OrderRecords {
  readonly revisions: ServiceOrderRevisions;
}

export function revisionAction(
  { order, deliveries, executions }: OrderRecords,
  revisions: ServiceOrderRevisions,
  viewerId: BusinessId,
): 'start' | 'request' | undefined {
  const isQuiet =
    isUnderWay(order) &&
    revisions.isAvailable &&
    isReadWith(order, deliveries) &&
    executions.serviceOrderId === order.id &&
    !hasAccepted(deliveries) &&
    executions.list.every((run) => !runStateOf(run).isAtWork);
  if (!isQuiet) return undefined;
  const [newest] = revisions.list;
  const latest = latestDelivery(deliveries);
  if (newest?.status === 'requested' && viewerId === order.sellerUserId) return 'start';
  const mayRequest =
    viewerId === order.buyerUserId &&
    latest?.status === 'submitted' &&
    !latest.acceptanceId &&
    (!newest || newest.status === 'delivered') &&
    isSafeIntegerAtLeast(revisions.remainingRevisions, 1);
  return mayRequest ? 'request' : undefined;
}

/** The seller's revision hangs: the buyer need not wait for its end to open a dispute. */
export const stalledRevisionDisputeAllowed = (order: ServiceOrder, cases: ServiceOrderCases, viewerId: BusinessId, kind: CaseKind) =>
  kind === 'dispute' && cases.mayDisputeStalled && viewerId === order.buyerUserId;

/** Whether the viewer may take back the given case or, without one, open a new one. */
export function caseActionAllowed(
  { order, deliveries, executions }: OrderRecords,
  cases: ServiceOrderCases,
  viewerId: BusinessId,
  kind: CaseKind,
  toWithdraw?: ServiceCase,
): boolean {
  const isIdle =
    executions.list.every((run) => runStateOf(run).isAtWork === false) ||
    (!toWithdraw && stalledRevisionDisputeAllowed(order, cases, viewerId, kind));
  const mayAct =
    (viewerId === order.buyerUserId || viewerId === order.sellerUserId) &&
    order.status === 'paid' &&
    order.isPaid &&
    order.settlementStatus === 'none' &&
    isReadWith(order, deliveries) &&
    executions.serviceOrderId === order.id &&
    isIdle &&
    deliveries.latestVersion === Math.max(0, ...deliveries.list.map(({ version }) => version));
  if (!mayAct) return false;
  if (toWithdraw) {
    const [own, other] = kind === 'refund' ? [order.refundStatus, order.disputeStatus] : [order.disputeStatus, order.refundStatus];
    const isOpen = toWithdraw.status === 'open' && toWithdraw.actorUserId === viewerId;
    return isOpen && own === 'pending' && ['none', 'pending'].includes(other);
  }
  const latest = latestDelivery(deliveries);
  return (
    kind === 'dispute' &&
    cases.isAvailable &&
    isUntouched(order) &&
    cases.list.every(({ status }) => status === 'withdrawn') &&
    latest?.status === 'submitted' &&
    latest.id !== ''
  );
}

type DeliveredOrder = Pick<OrderRecords, 'order' | 'deliveries'>;

/** What a case is opened about. When it has changed, whoever writes one looks first. */
export const serviceCaseFormBase = ({ order, deliveries }: DeliveredOrder) => ({
  expectedVersion: order.version,
  deliveryId: latestDelivery(deliveries)?.id ?? null,
  deliveryVersion: deliveries.latestVersion ?? 0,
});

/** What a revision is asked for or begun about. */
export const serviceRevisionFormBase = (records: DeliveredOrder, { usedRevisions, list: [newest] }: ServiceOrderRevisions) => ({
  ...serviceCaseFormBase(records),
  round: usedRevisions + 1,
  revisionId: newest?.id ?? '',
});

type Expected = Partial<OrderWriteReceipt>;

/** An answer that speaks of something else, or leaves out what it is about, proves nothing. */
const isReceiptOf = (receipt: OrderWriteReceipt, expected: Expected, ...ids: readonly (keyof OrderWriteReceipt)[]) =>
  Object.entries(expected).every(([name, value]) => receipt[name as keyof OrderWriteReceipt] === value) &&
  ids.every((name) => receipt[name]);

interface DeliveryWrite {
  readonly expectedVersion: number;
  readonly deliveryVersion: number;
  /** Of the delivery that is accepted. */
  readonly deliveryId?: BusinessId;
}

export function serviceDeliveryReceiptMatches(receipt: OrderWriteReceipt, kind: 'submit' | 'accept', sent: DeliveryWrite): boolean {
  const { expectedVersion, deliveryVersion, deliveryId } = sent;
  const expected = { settled: false, orderVersion: expectedVersion + 1, deliveryVersion };
  return kind === 'submit'
    ? isReceiptOf(receipt, { ...expected, status: 'submitted' }, 'deliveryId')
    : isReceiptOf(receipt, { ...expected, status: 'accepted_pending_settlement', deliveryId }, 'deliveryId', 'acceptanceId');
}

type RevisionWrite = { readonly expectedVersion: number } & (
  | { readonly round: number }
  | { readonly revisionId: BusinessId; readonly attempt: number }
);

export function revisionReceiptValid(receipt: OrderWriteReceipt, { expectedVersion, ...sent }: RevisionWrite): boolean {
  const expected = { charged: false, orderVersion: expectedVersion + 1, ...sent };
  return 'round' in sent
    ? isReceiptOf(receipt, { ...expected, status: 'requested' }, 'revisionId')
    : isReceiptOf(receipt, { ...expected, status: 'queued', technicalAttempt: 1 }, 'revisionId', 'executionId');
}

/** With the id of a case it is the answer to taking that one back. */
export const serviceCaseReceiptMatches = (receipt: OrderWriteReceipt, expectedVersion: number, type: CaseKind, caseId?: BusinessId) =>
  isReceiptOf(
    receipt,
    {
      orderVersion: expectedVersion + 1,
      type,
      status: caseId ? 'withdrawn' : 'open',
      refunded: false,
      settled: false,
      ...(caseId && { caseId }),
    },
    'caseId',
  );
