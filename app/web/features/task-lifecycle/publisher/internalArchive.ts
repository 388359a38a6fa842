import { isSet, pickText, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { confirmWrite } from '#web/shared/commands/confirmWrite.ts';
import { isAsSent } from '#web/shared/commands/isAsSent.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';

/** Whether a private project can be completed, or what was kept of it when it was. */
type CompletionConditions = ReturnType<typeof toConditions>;

const task = (taskId: BusinessId) => `/app-api/vizid/app/task/${pathPart(taskId)}`;

const internalArchiveApi = {
  conditions: (taskId: BusinessId, signal?: AbortSignal) =>
    httpClient.get(`${task(taskId)}/completion-conditions`, { signal }).then(toConditions),
  detail: (taskId: BusinessId, signal?: AbortSignal) => httpClient.get(`${task(taskId)}/internal-archive`, { signal }).then(toConditions),
  complete: (taskId: BusinessId, completionNote: string) =>
    httpClient.post(`${task(taskId)}/complete-and-archive`, { completionNote }).then(toConditions),
};

function toConditions(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    canComplete: isSet(row, 'canComplete'),
    /** Nothing was delivered that would speak for itself. */
    completionNoteRequired: isSet(row, 'completionNoteRequired'),
    blockers: readList(row.blockers).map(String),
    archived: isSet(row, 'archived'),
    archivedAt: pickText(row, 'archivedAt'),
    hasSnapshot: row.snapshot !== undefined && row.snapshot !== null,
    completionNote: pickText(recordOrEmpty(row.snapshot), 'completionNote'),
  };
}

/** The record of a project that is archived, else what still stands in the way. */
async function readCompletion(taskId: BusinessId, isArchived: boolean, signal?: AbortSignal): Promise<CompletionConditions> {
  if (isArchived) return internalArchiveApi.detail(taskId, signal);
  const conditions = await internalArchiveApi.conditions(taskId, signal);
  return conditions.archived && !conditions.hasSnapshot ? internalArchiveApi.detail(taskId, signal) : conditions;
}

/** Where its publisher completes a private project. `isArchived`: it is known to be archived already. */
export function createArchiveController(taskId: BusinessId, isArchived: boolean) {
  const controller = createRecordController({ read: (signal) => readCompletion(taskId, isArchived, signal), fallback: '完成条件读取失败' });
  return {
    ...controller,
    /** `onTaken`: the note need not be written again. */
    async complete(typed: string, onTaken: () => void): Promise<void> {
      const note = typed.trim();
      const { data } = controller.getState();
      if (!data?.canComplete) return;
      if (data.completionNoteRequired && !note) return controller.showProblem('complete', '没有有效交付节点，请先填写完成说明');
      await controller.perform({
        name: 'complete',
        content: note,
        asks: () => ['归档后项目内容只读，不能重新开启。后续工作需要另建项目。确认项目已经完成？', '完成并归档'],
        send: () =>
          confirmWrite({
            send: () => internalArchiveApi.complete(taskId, note),
            readBack: () => readCompletion(taskId, false),
            confirms: (seen, isAnswered) => seen.archived && (isAnswered || isAsSent({ completionNote: note }, seen)),
            mismatchText: '归档结果尚未确认，请重新核对',
          }),
        done() {
          onTaken();
          return '项目已完成归档';
        },
        refused: '完成归档失败，请重试',
        rereads: ['done', 'refused', 'unconfirmed'],
      });
    },
  };
}

export function completionBlockerText(code: string): string {
  const [, node] = /^node:(\d+):not_accepted$/.exec(code) ?? [];
  return node ? `节点 #${node} 尚未完成验收` : (blockerTexts.get(code) ?? '完成条件已变化，请刷新项目状态');
}

const blockerTexts = new Map([
  ['project_state', '项目尚未进入可完成阶段'],
  ['active_execution', '仍有执行或拆解任务进行中'],
  ['active_dispute', '仍有争议需要处理'],
  ['unfinished_plan_nodes', '还有已确认的待办未完成'],
]);
