import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

/** What was agreed on one node, and how far it is used up. */
export async function readNodeTerms(taskId: BusinessId, nodeId: BusinessId, signal: AbortSignal) {
  const terms = await taskApi.getTaskTerms(taskId, { signal });
  if (terms.taskId !== taskId) throw new Error('履约约定任务编号不一致');
  const ofNode = terms.nodes.find((one) => one.nodeId === nodeId);
  if (!ofNode) throw new Error('未找到当前正式节点的返工约定');
  return ofNode;
}
