import type { BusinessId } from '#web/shared/api/businessId.ts';
import type { ServiceOrder } from './serviceOrderRecords.ts';

interface OrderFulfilmentProps {
  /** As it was read last: another object after each reading, and then the panels read again, too. They stay mounted. */
  readonly order: ServiceOrder;
  readonly viewerId: BusinessId;
  /** Reads the order again. */
  readonly onChanged: () => unknown;
}

/** What is done for a paid order, in the main column of its page. */
export const OrderFulfilment = (_: OrderFulfilmentProps) => null;

/** What belongs beside it. */
export const OrderFulfilmentAside = (_: OrderFulfilmentProps) => null;
