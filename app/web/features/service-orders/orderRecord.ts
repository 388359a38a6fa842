import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createSharedRecord } from '#web/shared/commands/sharedRecord.ts';
import {
  serviceOrderApi,
  serviceOrderCaseApi,
  serviceOrderDeliveryApi,
  serviceOrderExecutionApi,
  serviceOrderRevisionApi,
  serviceOrderSettlementApi,
} from './serviceOrderApi.ts';
import { resultReadyExecution } from './serviceOrderRules.ts';
import { normalizeSettlement } from './settlementReceipt.ts';

export type OrderRecord = ReturnType<typeof createOrderRecord>;
export type OrderReading = Awaited<ReturnType<typeof readOrder>>;

/** An order with all that belongs to it, read at once for the whole page. */
export const createOrderRecord = (id: BusinessId, viewerId: BusinessId) => ({
  id,
  viewerId,
  ...createSharedRecord({
    async read(signal) {
      const reading = await readOrder(id, viewerId, signal);
      return isTorn(reading) ? readOrder(id, viewerId, signal) : reading;
    },
    fallback: '订单读取失败',
  }),
});

/** The other side has acted between the answers: nothing would be offered until the next reading. */
const isTorn = ({ order, deliveries }: OrderReading) =>
  deliveries.status === 'fulfilled' && deliveries.value.orderVersion !== order.version;

/**
 * What cannot be read, or contradicts itself, fails only those who need it. The order comes first: what is decided by the rest goes out
 * with its version, and must not pass for newer than it is.
 */
async function readOrder(id: BusinessId, viewerId: BusinessId, signal: AbortSignal) {
  const order = await serviceOrderApi.detail(id, signal);
  const executions = serviceOrderExecutionApi.history(id, signal);
  const artifacts = executions.then((runs) => {
    const ready = resultReadyExecution(runs, id);
    return ready && viewerId === order.sellerUserId ? serviceOrderDeliveryApi.artifacts(id, ready.id, signal) : [];
  });
  const [deliveries, runs, files, revisions, cases, refund, dispute, settlement] = await Promise.allSettled([
    serviceOrderDeliveryApi.history(id, signal),
    executions,
    artifacts,
    serviceOrderRevisionApi.read(id, signal),
    serviceOrderCaseApi.read(id, signal),
    serviceOrderApi.refund(id, signal),
    serviceOrderApi.dispute(id, signal),
    serviceOrderSettlementApi.read(id, signal).then((answer) => normalizeSettlement(answer, id)),
  ]);
  return { viewerId, order, deliveries, executions: runs, artifacts: files, revisions, cases, refund, dispute, settlement };
}

/** The seller has missed the deadline, and the viewer may have the money back at once. */
export const isOverdue = ({ refund }: Pick<OrderReading, 'refund'>) => refund.status === 'fulfilled' && refund.value.canOverdueRefund;

export function readValue<Value>(part: PromiseSettledResult<Value>): Value {
  if (part.status === 'rejected') throw part.reason;
  return part.value;
}
