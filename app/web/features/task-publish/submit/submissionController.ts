import { useEffect } from 'react';
import { publishCommandKey } from '#web/features/task-publish/draftStore.ts';
import type { PublishSession } from '#web/features/task-publish/publishRecords.ts';
import { editablePublishStates, type PublishTask, postReviewStatus } from '#web/features/task-publish/publishTask.ts';
import type { TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { taskPublishApi } from '#web/features/task-publish/taskPublishApi.ts';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { isSameMoney } from '#web/shared/format/money.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';
import { accountFormMissing, isSavedToAccount } from './accountForm.ts';
import { missingInviteesText, normaliseInvitees } from './inviteList.ts';
import { isWithdrawal } from './reviewHistoryController.ts';
import { decidedReviewOf, destinationOf, hasDestination, type SubmitCommand, toSubmitCommand } from './submitCommand.ts';
import { createSubmitController, type Standing, type SubmitLink, useSubmitController } from './submitController.ts';
import { useReviewPoll, useReviewSignals } from './useReviewPoll.ts';

/** The task is sent to its review while the service makes its plan and nodes, or these are made once more after they failed. */
export interface AsyncSubmission extends SubmitCommand {
  readonly kind: 'submit' | 'retry';
  /** When the work failed that is to be done again: tells an old failure from a new one. */
  readonly generationStamp?: string | undefined;
}

const workMs = 12_000;

const unlinked = '请先在任务信息或 AI 对话中保存并关联账号草稿。';
const otherSession = '活动发布会话已变化，请返回任务入口恢复指定草稿。';
const texts = {
  unlinked,
  otherSession,
  unversioned: otherSession,
  otherTask: '任务不存在或不属于当前账号。',
  closed: '当前任务已进入后续流程。人工节点已确认的任务不能再次异步提交。',
  fallback: '读取或提交失败，草稿仍保留。',
  moved: '草稿状态或版本已变化，请重新读取。',
  destination: '发布去向或账号版本回读不一致，未提交审核。',
  unrepeatable: '账号任务已变化，或原请求不能重发；请只读核对，或放弃原请求后重新提交。',
  repeatable: '任务仍可提交，资料与原请求一致。再次提交不会重复送审；发布内容须保持一致。',
};

/** How far the work is that the service does by itself. */
const workPhases: Readonly<Record<string, Standing['phase']>> = {
  queued: 'working',
  planning: 'working',
  decomposing: 'working',
  completed: 'complete',
  failed: 'failed',
  cancelled: 'blocked',
};

/** Sends a task to its review as soon as its fields are there; the service plans it in the background. */
export function createSubmissionController({ sessionId, taskId }: SubmitLink) {
  const { submit, act, ...controller } = createSubmitController<AsyncSubmission>({
    sessionId,
    taskId,
    nodeList: false,
    texts,
    stored: storedRecord('local', publishCommandKey('async-submit', taskId, sessionId), (value) => toSubmission(value, sessionId, taskId)),
    send: (wanted) =>
      wanted.kind === 'retry'
        ? taskPublishApi.retryGeneration(wanted.taskId, wanted.sessionId, { requestId: wanted.requestId })
        : taskPublishApi.submitAsync(wanted.sessionId, wanted.taskId, destinationOf(wanted), {
            requestId: wanted.requestId,
            expectedRevision: wanted.revision,
          }),
    confirms,
    standingOf,
    canRepeat: ({ kind }) => kind === 'submit',
  });

  return {
    ...controller,
    async submit(draft: TaskPublishDraft, beforeWrite: () => void): Promise<boolean> {
      const missing = missingInviteesText(draft);
      return missing ? controller.refuse(missing) : submit(({ detail, active }) => toCommand(draft, detail, active), beforeWrite);
    },
    async retry(beforeWrite: () => void): Promise<boolean> {
      if (controller.getState().phase !== 'failed') return false;
      return act((task) => {
        if (standingOf(task, undefined)?.phase !== 'failed') return undefined;
        beforeWrite();
        return {
          ...decidedOn(task, sessionId),
          kind: 'retry',
          revision: '',
          visibility: task.publishVisibility === 'private' ? 'private' : 'market',
          invite: task.inviteUserIds,
          generationStamp: task.publishGeneration?.updatedAt,
        };
      }, '服务端当前状态不允许重试，请重新读取。');
    },
  };
}

const isMarketReview = ({ taskMode, state }: PublishTask) => taskMode === 'market' && state === 'pending_publish_review';

const workPhaseOf = (task: PublishTask) => (isMarketReview(task) ? workPhases[task.publishGeneration?.state ?? ''] : undefined);

/** Whether the service has taken up the work, for those who were to see the task. */
function confirms(task: PublishTask, wanted: AsyncSubmission): boolean {
  const { state, updatedAt } = task.publishGeneration ?? {};
  if (!hasDestination(task, wanted)) return false;
  if (postReviewStatus(task)) return state === 'completed';
  const isOldFailure = wanted.kind === 'retry' && state === 'failed' && updatedAt === wanted.generationStamp;
  return workPhaseOf(task) !== undefined && !isOldFailure;
}

function standingOf(task: PublishTask, open: AsyncSubmission | undefined): Standing | undefined {
  if (open) return { phase: 'unknown', error: openText(task, open) };
  const passed = postReviewStatus(task);
  if (passed) return { phase: 'complete', notice: passed.notice };
  const phase = workPhaseOf(task);
  if (phase) return { phase, notice: phase === 'complete' ? generatedText : '账号任务已提交待审，生成进度以当前读取结果为准。' };
  if (task.publishGeneration && !isBack(task)) return { phase: 'blocked', error: '生成记录与当前任务流程不一致，请只读核对账号任务。' };
  return editablePublishStates.has(task.state) ? undefined : { phase: 'blocked', error: texts.closed };
}

const generatedText = '后台方案与节点已生成，任务仍等待人工审核，尚未公开。';

function openText(task: PublishTask, open: AsyncSubmission): string {
  if (postReviewStatus(task)) return '原生成请求与当前任务记录尚未核对一致。';
  if (workPhaseOf(task) && !hasDestination(task, open)) return '任务发布去向与原请求不一致，请只读核对。';
  if (workPhaseOf(task)) return '重试回执未知；请重新读取，暂不重复提交。';
  return '提交回执未知，尚未读到同一任务的后台生成状态；不会自动新提交。';
}

/** The task was rejected, or its publisher has taken it back from its review, to write on. What was generated for it is history. */
function isBack({ state, publishReviewStatus, latestReview }: PublishTask): boolean {
  const isRejected = publishReviewStatus === 3 && latestReview?.reviewStatus === 3;
  const isWithdrawn = publishReviewStatus === 0 && latestReview?.reviewStatus === 5 && isWithdrawal(latestReview);
  return state === 'human_editing' && (isRejected || isWithdrawn);
}

const decidedOn = (task: PublishTask, sessionId: PublishSession['sessionId']) => ({
  requestId: newRequestId(),
  sessionId,
  taskId: task.taskId,
  mode: 'market' as const,
  decidedReview: decidedReviewOf(task),
});

/** Fails with what the user has to do first. */
function toCommand(draft: TaskPublishDraft, task: PublishTask, session: PublishSession): AsyncSubmission {
  const missing = accountFormMissing(session);
  const budget = session.createForm?.budget ?? '';
  const checks: readonly (readonly [fails: boolean, text: string])[] = [
    [draft.taskMode !== 'market', '内部项目请使用人工节点确认入口。'],
    [missing.length > 0, `账号稿件仍缺少：${missing.join('、')}`],
    [
      !isSameMoney(task.budgetAmount, budget),
      '输入预算与账号任务金额不一致。当前后台预算按整元保存，请返回任务信息填写整元预算并保存后再提交。',
    ],
    [!isSameMoney(draft.budget, budget), '本机预算尚未保存到账号。'],
    [!isSavedToAccount(draft, session), '本机任务信息尚未保存到账号，请返回任务信息保存。'],
  ];
  const refusal = checks.find(([fails]) => fails)?.[1];
  if (refusal) throw new Error(refusal);
  return {
    ...decidedOn(task, session.sessionId),
    kind: 'submit',
    revision: session.publishRevision,
    visibility: draft.publishVisibility,
    invite: draft.publishVisibility === 'market' ? '' : normaliseInvitees(draft.inviteUserIds ?? ''),
  };
}

/** An earlier release also wrote down the first step, which may simply be taken again. */
function toSubmission(value: unknown, sessionId: string, taskId: string): AsyncSubmission | undefined {
  const row = recordOrEmpty(value);
  const command = toSubmitCommand(row, sessionId, taskId);
  if (!command || (row.kind !== 'submit' && row.kind !== 'retry')) return undefined;
  return { ...command, kind: row.kind, generationStamp: pickText(row, 'generationStamp') || undefined };
}

interface SubmissionOptions {
  readonly draft: TaskPublishDraft;
  /** Keeps a recovery copy of the draft. */
  readonly beforeSubmit: () => void;
}

/** The submission of this draft, read at once, and followed while the service works on it. */
export function useAsyncSubmission({ draft, beforeSubmit }: SubmissionOptions) {
  const controller = useSubmitController(createSubmissionController, draft);
  const { phase, detail, reread } = controller;
  const isMoving = phase === 'working' || phase === 'unknown';
  useReviewPoll(isMoving ? '' : (detail?.state ?? ''), reread);
  useEffect(() => (isMoving ? pollWhileVisible({ everyMs: workMs, onFocus: true, tick: reread }) : undefined), [isMoving, reread]);
  useReviewSignals(draft.serverTaskId ?? '', reread);

  return {
    ...controller,
    submit: (wanted: TaskPublishDraft) => controller.submit(wanted, beforeSubmit),
    retry: () => controller.retry(beforeSubmit),
  };
}
