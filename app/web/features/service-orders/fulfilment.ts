import { createOrderCasesController } from './cases/orderCasesController.ts';
import { createOrderDisputeController } from './cases/orderDisputeController.ts';
import { createOrderRefundController } from './cases/orderRefundController.ts';
import { createOrderDeliveryController } from './delivery/orderDeliveryController.ts';
import { createOrderRevisionsController } from './delivery/orderRevisionsController.ts';
import { createOrderExecutionController } from './execution/orderExecutionController.ts';
import type { OrderRecord } from './orderRecord.ts';

export type Fulfilment = ReturnType<typeof createFulfilment>;

/** What can be done about a paid order. Made once with its page, so that what is typed outlives every reading. */
export const createFulfilment = (record: OrderRecord) => ({
  record,
  execution: createOrderExecutionController(record),
  delivery: createOrderDeliveryController(record),
  revisions: createOrderRevisionsController(record),
  cases: createOrderCasesController(record),
  refund: createOrderRefundController(record),
  dispute: createOrderDisputeController(record),
});
