import { isSet, pickText, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';

/** Whether a private project can be completed, or what was kept of it when it was. */
export type CompletionConditions = ReturnType<typeof toConditions>;

const task = (taskId: BusinessId) => `/app-api/vizid/app/task/${pathPart(taskId)}`;

export const internalArchiveApi = {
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
export async function readCompletion(taskId: BusinessId, isArchived: boolean, signal?: AbortSignal): Promise<CompletionConditions> {
  if (isArchived) return internalArchiveApi.detail(taskId, signal);
  const conditions = await internalArchiveApi.conditions(taskId, signal);
  return conditions.archived && !conditions.hasSnapshot ? internalArchiveApi.detail(taskId, signal) : conditions;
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
