import { loadWholeDeliveryBundle, type WholeDeliveryBundle } from '#web/features/task-lifecycle/delivery/wholeBundle.ts';
import { readAside } from '#web/features/task-lifecycle/readAside.ts';
import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import { toId } from '#web/features/task-lifecycle/taskRecords.ts';
import { isWholePublisher, workflowStateOf } from '#web/features/task-lifecycle/taskRules.ts';
import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { RequestError } from '#web/shared/api/requestError.ts';

export type ReviewedWhole = Awaited<ReturnType<typeof readReviewedWhole>>;

/** What was delivered for a task without nodes, as its publisher finds it, and once it is accepted where the money went. */
export async function readReviewedWhole(taskId: string, actor: string, signal: AbortSignal) {
  const bundle = await loadWholeDeliveryBundle(taskId, actor, signal);
  if (!isWholePublisher(bundle.task, actor)) throw new RequestError('只有任务发布方可以使用整单验收工作台', { code: 403, httpStatus: 403 });
  const settlement = isPaid(bundle)
    ? await readAside(signal, async () => toWholeSettlement(await taskApi.getWholeSettlement(taskId, { signal })))
    : undefined;
  return { ...bundle, settlement };
}

export const isPrivate = ({ task }: WholeDeliveryBundle): boolean => task.taskMode === 'private_project';

const isPaid = (bundle: WholeDeliveryBundle) => workflowStateOf(bundle.task) === 'accepted' && !isPrivate(bundle);

export function toWholeSettlement(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    taskId: toId(row.taskId),
    settlementId: toId(row.settlementId, row.id),
    providerUserId: toId(row.providerUserId),
    milestoneId: toId(row.milestoneId),
    releaseLedgerId: toId(row.releaseLedgerId),
    commissionLedgerId: toId(row.commissionLedgerId),
  };
}

/** Whether the provider can be asked once more. Without a limit, always. */
export const canReturnWhole = ({ whole: { revisionRemaining } }: WholeDeliveryBundle): boolean =>
  revisionRemaining === undefined || revisionRemaining > 0;
