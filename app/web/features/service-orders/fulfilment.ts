import { createOrderCases } from './cases/orderCases.ts';
import { createOrderDispute } from './cases/orderDispute.ts';
import { createOrderRefund } from './cases/orderRefund.ts';
import { createOrderDelivery } from './delivery/orderDelivery.ts';
import { createOrderRevisions } from './delivery/orderRevisions.ts';
import { createOrderExecution } from './execution/orderExecution.ts';
import type { OrderRecord } from './orderRecord.ts';

export type Fulfilment = ReturnType<typeof createFulfilment>;

/** What can be done about a paid order. Made once with its page, so that what is typed outlives every reading. */
export const createFulfilment = (record: OrderRecord) => ({
  record,
  execution: createOrderExecution(record),
  delivery: createOrderDelivery(record),
  revisions: createOrderRevisions(record),
  cases: createOrderCases(record),
  refund: createOrderRefund(record),
  dispute: createOrderDispute(record),
});
