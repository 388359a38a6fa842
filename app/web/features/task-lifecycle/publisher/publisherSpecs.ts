import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import { isSet, pickText, readList, readReceipt, recordOrEmpty, rowsOf } from '#web/shared/api/answerReaders.ts';
import { type BusinessId, idOrEmpty } from '#web/shared/api/businessId.ts';
import type { CommandCheck, CommandSpec } from './publisherJournal.ts';

export interface CancelReceipt {
  /** What was in escrow is on its way back. */
  readonly refunded: boolean;
  readonly voidedPaymentOrderIds: readonly BusinessId[];
}

export const cancelledText = ({ refunded }: CancelReceipt): string => (refunded ? '任务已取消，退款已发起' : '任务已取消');

/** Whether anything would be paid back if the task were cancelled now. */
export const readCancelRefunds = async (taskId: BusinessId): Promise<boolean> => (await taskApi.getOwnerTaskDetail(taskId)).cancelRefunds;

/** Ends a task of the market, or a private project. */
export function cancelCommandSpec(taskId: BusinessId, mode: 'market' | 'internal'): CommandSpec<CancelReceipt> {
  const isMarket = mode === 'market';
  const send = isMarket ? taskApi.cancelMarketTask : taskApi.closeInternalProject;
  return {
    command: isMarket ? 'cancel' : 'close',
    param: '',
    label: isMarket ? '取消任务' : '关闭项目',
    send: async (requestId) => answeredReceipt(await send(taskId, requestId)),
    check: () => checkCancellation(taskId),
  };
}

async function checkCancellation(taskId: BusinessId): Promise<CommandCheck<CancelReceipt>> {
  const status = recordOrEmpty(await taskApi.getTaskCancellationStatus(taskId));
  const receipt = cancelReceiptOf(status);
  if (isSet(status, 'cancelled') || isCancelled(pickText(status, 'workflowState'))) return { receipt, allowed: false };
  const { workflowState, taskWorkflowState, canCancelTask } = await taskApi.getOwnerTaskDetail(taskId);
  return isCancelled(workflowState || taskWorkflowState) ? { receipt, allowed: false } : { allowed: canCancelTask };
}

const isCancelled = (state: string) => state.toLowerCase() === 'cancelled';

/** What the service answers to a cancellation. */
function answeredReceipt(answer: unknown): CancelReceipt {
  const row = readReceipt(recordOrEmpty, ({ refunded }) => refunded !== undefined)(answer);
  return { refunded: isSet(row, 'refunded'), voidedPaymentOrderIds: readList(row.voidedPaymentOrderIds).map(idOrEmpty).filter(Boolean) };
}

/** The same, read from the records that it left. */
export function cancelReceiptOf(status: unknown): CancelReceipt {
  const { refunds, paymentOrders } = recordOrEmpty(status);
  const voided = rowsOf(paymentOrders).filter((order) => ['cancelled', 'expired'].includes(pickText(order, 'workflowState').toLowerCase()));
  return { refunded: readList(refunds).length > 0, voidedPaymentOrderIds: voided.map(({ orderId }) => idOrEmpty(orderId)).filter(Boolean) };
}

/** Takes a task off the market, or puts it back. */
export function listingCommandSpec(taskId: BusinessId, listed: boolean): CommandSpec<true> {
  const commandFor = (isListed: boolean) => ({ command: 'listing', param: isListed ? 'listed' : 'unlisted' });
  return {
    ...commandFor(listed),
    opposite: commandFor(!listed),
    label: listed ? '上架' : '下架',
    send: async (requestId) => {
      await taskApi.setTaskPoolListing(taskId, listed, { requestId });
      return true;
    },
    async check() {
      const { poolListed, canRelistToPool, canUnlistFromPool } = await taskApi.getOwnerTaskDetail(taskId);
      if (poolListed === (listed ? 1 : 0)) return { receipt: true, allowed: false };
      return { allowed: listed ? canRelistToPool : canUnlistFromPool };
    },
  };
}
