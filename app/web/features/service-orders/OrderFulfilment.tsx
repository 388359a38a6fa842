import { useController } from '#web/shared/commands/controllerFrame.ts';
import { IsolatedParts } from '#web/shared/ui/loading/IsolatedParts.tsx';
import { ServiceOrderCasesPanel } from './cases/CasesPanel.tsx';
import { ServiceOrderDisputePanel } from './cases/DisputePanel.tsx';
import { ServiceOrderRefundPanel } from './cases/RefundPanel.tsx';
import { ServiceOrderDeliveryPanel } from './delivery/DeliveryPanel.tsx';
import { ServiceOrderRevisionPanel } from './delivery/RevisionPanel.tsx';
import { ServiceOrderExecutionPanel } from './execution/ExecutionPanel.tsx';
import { ExternalExecutionPanel } from './execution/ExternalExecutionPanel.tsx';
import type { Fulfilment } from './fulfilment.ts';
import { isOverdue, type OrderReading } from './orderRecord.ts';
import { ServiceOrderSettlementPanel } from './payment/SettlementPanel.tsx';
import type { ServiceOrder } from './serviceOrderRecords.ts';
import { isDecided, isUnderWay, isUntouched } from './serviceOrderRules.ts';

interface OrderFulfilmentProps {
  readonly order: ServiceOrder;
  readonly fulfilment: Fulfilment;
}

/** What is done for an order once it is paid, in the main column of its page. What comes next stands first. */
export function OrderFulfilment({ order, fulfilment }: OrderFulfilmentProps) {
  const { record, execution, delivery, revisions, cases, refund, dispute } = fulfilment;
  const { data: reading } = useController(record);
  if (order.status !== 'paid' || !reading) return null;
  const isDelivered = hasDelivery(reading);
  const isDone = isDelivered || hasResult(reading);
  const isRefundFirst = isRefundNext(reading);
  // By their keys they keep what is typed in them when they change places.
  const runs = (isUntouched(order) || hasRuns(reading)) && <ServiceOrderExecutionPanel key="execution" controller={execution} />;
  const refunds = <ServiceOrderRefundPanel key="refund" controller={refund} />;
  return (
    <IsolatedParts>
      <ServiceOrderDisputePanel controller={dispute} />
      {[
        isRefundFirst && refunds,
        !isDone && runs,
        isDone && <ServiceOrderDeliveryPanel key="delivery" controller={delivery} />,
        isDelivered && isAsked(order, reading.revisions) && <ServiceOrderRevisionPanel key="revisions" controller={revisions} />,
        isDone && runs,
        <ExternalExecutionPanel key="outside" order={order} />,
        !isRefundFirst && refunds,
      ]}
      {(isDelivered ? isAsked(order, reading.cases) : hasCase(reading)) && <ServiceOrderCasesPanel orderId={order.id} controller={cases} />}
    </IsolatedParts>
  );
}

/** What cannot be read says so in its panel. */
const hasDelivery = ({ deliveries }: OrderReading) => deliveries.status === 'rejected' || deliveries.value.list.length > 0;
const hasRuns = ({ executions }: OrderReading) => executions.status === 'rejected' || executions.value.list.length > 0;
const hasResult = ({ executions }: OrderReading) =>
  executions.status === 'rejected' || executions.value.list.some(({ status }) => status === 'result_ready');
/** What the buyer can ask for while the order is under way, and what they have asked for. */
const isAsked = (order: ServiceOrder, asked: PromiseSettledResult<{ readonly list: readonly unknown[] }>) =>
  isUnderWay(order) || asked.status === 'rejected' || asked.value.list.length > 0;
/** A refund may have been asked for before any delivery. */
const hasCase = ({ cases }: OrderReading) => cases.status === 'fulfilled' && cases.value.list.length > 0;
const isRefundNext = (reading: OrderReading) =>
  isOverdue(reading) || (reading.refund.status === 'fulfilled' && reading.refund.value.refund !== undefined);

/** What belongs beside it. */
export function OrderFulfilmentAside({ order, fulfilment: { record } }: OrderFulfilmentProps) {
  const { data: reading } = useController(record);
  const isSettling = reading && (reading.settlement.status === 'rejected' || reading.settlement.value.receipt || isDecided(reading.order));
  return order.status === 'paid' && isSettling && <ServiceOrderSettlementPanel record={record} />;
}
