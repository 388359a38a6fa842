import { toBusinessId } from '#web/shared/api/businessId.ts';
import { RequestError } from '#web/shared/api/requestError.ts';
import { taskApi } from './taskApi.ts';
import type { TaskDetail } from './taskRecords.ts';

/** The task for those who work on it: from the market, and where that does not show it any more, as its participants see it. */
export async function readTaskDetail(taskId: unknown, { signal }: { readonly signal?: AbortSignal } = {}): Promise<TaskDetail> {
  const id = toBusinessId(taskId);
  try {
    return await taskApi.getTaskDetail(id, { signal });
  } catch (failure) {
    if (signal?.aborted || !isHiddenFromMarket(failure)) throw failure;
    return taskApi.getOwnerTaskDetail(id, { signal });
  }
}

export const isHiddenFromMarket = (failure: unknown): boolean =>
  hasLeftMarket(failure) ||
  (failure instanceof RequestError && (failure.code === 409 || failure.code === 500) && failure.message.includes('尚未审核通过或支付发布'));

/** Its publisher has taken the task off the market, or it is closed. Work on it may go on. */
export const hasLeftMarket = (failure: unknown): boolean =>
  failure instanceof RequestError &&
  failure.code === 409 &&
  ['任务当前未上架，暂不可查看市场详情', '任务已关闭，请查看本人历史详情'].includes(failure.message);
