import type { ApprovedTask } from '#web/features/task-lifecycle/approvedTask.ts';
import { createLifecycleController } from '#web/features/task-lifecycle/lifecycleController.ts';
import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import { idOrEmpty } from '#web/shared/api/businessId.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import {
  type ApprovedEditPayload,
  type ApprovedEditRecord,
  approvedEditBackup,
  buildApprovedEditPayload,
  isApprovedEditConfirmed,
  obstacleToEdit,
  storedApprovedEdit,
} from './approvedRules.ts';
import { wordsOver } from './approvedWords.ts';

/** Changes the wording of a task that has passed its review, which sends it to another one. */
export function createApprovedEditController(taskId: string) {
  const actor = currentUserId() ?? '';
  const drafts = storedApprovedEdit(actor, taskId);
  const controller = createLifecycleController<ApprovedTask, ApprovedEditRecord, ApprovedEditPayload, true>({
    async read(signal) {
      if (!idOrEmpty(taskId)) throw new Error('请从本人任务详情选择已审核任务。');
      const task = await taskApi.getApprovedTask(taskId, { signal });
      if (task.taskId !== taskId || task.ownerUserId !== actor) throw new Error('任务不存在或不属于当前账号。');
      return task;
    },
    drafts,
    draftOf: unedited,
    offers: (task) => obstacleToEdit(task) === '',
    payload: buildApprovedEditPayload,
    send: ({ payload, requestId }) => taskApi.editApprovedTask(taskId, payload, requestId).then(() => true as const),
    confirms(task, { payload }) {
      const base = drafts.read()?.base;
      return base !== undefined && isApprovedEditConfirmed(task, base, payload);
    },
    said: (_edit, { workflowState }) =>
      workflowState === 'pending_publish_review'
        ? '已独立回读确认文字修改及重新送审。原金额、节点结构和履约快照保持不变，当前尚未重新过审。'
        : '文字修改已确认。重新送审已有结果，请核对任务审核记录。',
    stateOf: ({ workflowState }) => workflowState,
    texts: {
      unread: '读取或提交失败，本机修改仍保留。',
      refused: '读取或提交失败，本机修改仍保留。',
      unconfirmed: '提交回执未知；只重新读取同一任务，不自动重复提交。',
      answered: '提交回执未知；只重新读取同一任务，不自动重复提交。',
      unsaved: '本机无法保存提交记录，尚未提交。请检查浏览器存储设置。',
      undrafted: '本机保存失败，请保持页面打开并重试。',
      confirmedUnremoved: '修改已确认，本机记录清理失败；下次打开会再次核对。',
      refusedUnremoved: '；本机保存失败，请保持页面打开',
    },
  });

  async function refresh() {
    await controller.refresh();
    const { data, draft, held } = controller.getState();
    if (!data || !draft || held || !isOutdated(draft, data)) return;
    const { typed, isDisputed } = wordsOver({ before: draft.base.form, typed: draft.form }, data.base.form);
    // Only where both sides have changed the same text the user has to choose.
    if (!isDisputed) controller.edit({ base: data.base, form: typed });
  }

  return {
    ...controller,
    refresh,
    /** Sends the open edit again as it was sent first, unless the account shows what became of it. */
    async resume() {
      await controller.refresh();
      await controller.resume();
    },
    /** Sends what was typed, if the account still holds what it was typed for. */
    async submit() {
      await refresh();
      if (!controller.getState().readError) await controller.submit();
    },
    /** Begins anew with what the account holds. What was typed is kept aside; tells whether that was possible. */
    async adoptLatest(): Promise<boolean> {
      await controller.refresh();
      const { data, draft, held, readError } = controller.getState();
      if (!data || !draft || held || readError || !approvedEditBackup(actor, taskId).write(draft)) return false;
      controller.edit(unedited(data));
      return true;
    },
  };
}

const unedited = ({ base }: ApprovedTask): ApprovedEditRecord => ({ base, form: base.form });

/** Somebody has changed the task since. */
export const isOutdated = ({ base }: ApprovedEditRecord, task: ApprovedTask): boolean => base.version !== task.base.version;
