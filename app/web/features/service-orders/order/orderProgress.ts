import { type OrderStep, orderStateOf, orderWay } from '#web/features/service-orders/orderStates.ts';
import type { ServiceOrder } from '#web/features/service-orders/serviceOrderRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import type { RecordStep } from '#web/shared/ui/RecordPage.tsx';
import { type Step, stepsUntil } from '#web/shared/ui/StepList.tsx';

const steps = orderWay.map((label) => ({ key: label, label }));

/** How far an order is on its way. Its records may say that it is further than its state. One that was closed or paid back has left it. */
export function orderSteps(order: ServiceOrder, step: OrderStep | undefined = orderStateOf(order)?.step): readonly Step[] {
  if (!step || !['', 'none', 'pending'].includes(order.refundStatus)) return [];
  return stepsUntil(steps, ['', 'none'].includes(order.settlementStatus) ? orderWay.indexOf(step) : steps.length);
}

/** What happens next until an order is paid. */
export function nextStepOf(order: ServiceOrder, viewerId: BusinessId): RecordStep | undefined {
  const next = orderStateOf(order)?.next;
  return next && { title: next[viewerId === order.buyerUserId ? 'buyer' : 'seller'], ...next.until(order) };
}
