import { readAside } from '#web/features/task-lifecycle/readAside.ts';
import { readTaskDetail } from '#web/features/task-lifecycle/readTaskDetail.ts';
import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import { isVersion, type TaskDetail, toId } from '#web/features/task-lifecycle/taskRecords.ts';
import { isWholeProvider, isWholePublisher, submissionOf } from '#web/features/task-lifecycle/taskRules.ts';
import { RequestError } from '#web/shared/api/requestError.ts';

export type WholeDeliveryBundle = Awaited<ReturnType<typeof loadWholeDeliveryBundle>>;

/** The longest text that the service takes. */
export const longestContent = 20_000;

/** A task without nodes, with what was delivered for it, as its provider and its publisher find it. */
export async function loadWholeDeliveryBundle(taskId: string, actor: string, signal: AbortSignal) {
  if (!toId(taskId) || !toId(actor)) throw new Error('请登录后查看有效任务');
  const task = await readTaskDetail(taskId, { signal });
  const { wholeDelivery: whole } = task;
  if (task.taskId !== taskId) throw new Error('任务编号不一致');
  if (hasNodes(task)) throw new Error('此任务按节点履约，请从正式节点提交交付');
  if (!isWholeDeliveryTask(task)) throw new Error('服务端尚未开放整单交付资格，请先核对发布审核、托管与承接状态');
  if (!isWholePublisher(task, actor) && !isWholeProvider(task, actor))
    throw new RequestError('只有任务发布方与当前整单承接方可查看正式交付', { code: 403, httpStatus: 403 });

  const version = whole.submitNo ?? 0;
  const isRecorded = version === 0 || submissionOf(task, version) !== undefined;
  if (!isVersion(version) || !isRecorded || whole.submitContent.length > longestContent) throw new Error('整单版本或记录无效');
  const terms = await readAside(signal, async () => {
    const found = await taskApi.getTaskTerms(taskId, { signal });
    if (found.taskId !== taskId) throw new Error('履约约定任务编号不一致');
    return found;
  });
  return { task, whole, version, terms };
}

const hasNodes = ({ nodeCount = 0, nodes }: TaskDetail) => nodeCount > 0 || nodes.length > 0;

const isWholeDeliveryTask = (task: TaskDetail): boolean => task.wholeDelivery.isWholeDelivery && task.nodeCount === 0 && !hasNodes(task);
