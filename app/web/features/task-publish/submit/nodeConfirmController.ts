import { publishCommandKey } from '#web/features/task-publish/draftStore.ts';
import { isDeliveryDays } from '#web/features/task-publish/nodes/deliveryDays.ts';
import { draftNodesToPayload, nodeFingerprint, serverNodesToDraftNodes } from '#web/features/task-publish/nodes/nodeMapping.ts';
import { validateTaskPublishNodes } from '#web/features/task-publish/nodes/validateNodes.ts';
import { isPlanConfirmedIn, type PublishSession } from '#web/features/task-publish/publishRecords.ts';
import { type PublishTask, plannablePublishStates, postReviewStatus } from '#web/features/task-publish/publishTask.ts';
import { isFieldSkipped, type TaskPublishDraft, toggleSkippedField } from '#web/features/task-publish/taskDraft.ts';
import { taskPublishApi } from '#web/features/task-publish/taskPublishApi.ts';
import { readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { payloadSignature } from '#web/shared/commands/requestKeys.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { isSameMoney } from '#web/shared/format/money.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';
import { isSavedToAccount } from './accountForm.ts';
import { type ConfirmedNode, confirmLanded, confirmPayloadNodes, isSubmitted, type NodeConfirmation } from './confirmedNodes.ts';
import { missingInviteesText, normaliseInvitees } from './inviteList.ts';
import { decidedReviewOf, destinationOf, toSubmitCommand } from './submitCommand.ts';
import { createSubmitController, type Standing, type SubmitLink, useSubmitController } from './submitController.ts';
import { useReviewPoll, useReviewSignals } from './useReviewPoll.ts';

/** What is agreed on at the end, as it was typed. */
export interface ConfirmChoices {
  readonly inviteUserIds: string;
  readonly revisionLimit: string;
  /** Of a whole delivery. */
  readonly deliveryDays: string;
  /** Without it the draft's own choice holds. */
  readonly delivery?: 'whole' | 'nodes';
  /** What the user has looked at. */
  readonly expectedRevision?: string;
}

/** What stands in the draft, or what is usual. */
export const confirmChoicesOf = (draft: TaskPublishDraft, task?: PublishTask): ConfirmChoices => ({
  inviteUserIds: draft.inviteUserIds ?? task?.inviteUserIds ?? '',
  revisionLimit: draft.revisionLimit ?? '2',
  deliveryDays: draft.wholeDeliveryDays ?? (draft.durationUnit === 'day' ? draft.durationValue : ''),
});

const unlinked = '请先恢复账号任务，再确认节点。';
const otherSession = '活动发布会话已变化，请返回入口恢复指定任务。';
const texts = {
  unlinked,
  otherSession,
  unversioned: otherSession,
  otherTask: '任务不存在或不属于当前账号。',
  closed: '任务已进入后续状态，确认入口只读。',
  otherNodes: '节点草稿独立回读不一致，请重新读取。',
  fallback: '确认失败，草稿保留。',
  moved: '任务或草稿版本已变化，请重新读取。',
  destination: '发布去向或节点版本回读不一致，未执行节点确认。',
  unrepeatable: '账号状态或节点已变化，不能重试此确认；请只读核对。',
  repeatable: '已回读任务仍可编辑且节点一致。再次明确确认会复用原请求编号；发布内容须保持一致。',
};

/** Confirms plan and nodes by hand: a market task goes to its review, an internal project begins. */
export function createNodeConfirmController({ sessionId, taskId }: SubmitLink) {
  const { submit, act, ...controller } = createSubmitController<NodeConfirmation>({
    sessionId,
    taskId,
    nodeList: true,
    texts,
    stored: storedRecord('local', publishCommandKey('node-confirm', taskId, sessionId), (value) =>
      toConfirmation(value, sessionId, taskId),
    ),
    send: (wanted) =>
      taskPublishApi.confirmNodes(wanted.taskId, wanted.sessionId, wanted.requestId, wanted.nodes, wanted.terms, {
        expectedRevision: wanted.revision,
        destination: destinationOf(wanted),
      }),
    confirms: confirmLanded,
    standingOf,
    canRepeat: ({ nodes, mode }, { active: { solutionPlan, nodeDrafts } }) =>
      solutionPlan?.humanConfirmationStatus === 'confirmed' &&
      (nodes.length === 0 || payloadSignature(confirmPayloadNodes(nodeDrafts, mode)) === payloadSignature(nodes)),
  });

  return {
    ...controller,
    async confirm(draft: TaskPublishDraft, choices: ConfirmChoices, beforeWrite: () => void): Promise<boolean> {
      const { taskMode, publishVisibility } = draft;
      const isWhole = choices.delivery ? choices.delivery === 'whole' : isFieldSkipped(draft, 'nodes');
      const missing = missingInviteesText({ taskMode, publishVisibility, inviteUserIds: choices.inviteUserIds });
      if (missing) return controller.refuse(missing);
      if (taskMode === 'market' && isWhole && !isDeliveryDays(choices.deliveryDays)) return controller.refuse('整单交付时限须为1–365天。');
      return submit(({ detail, active }) => toCommand({ draft, choices, isWhole, detail, active }), beforeWrite);
    },
  };
}

function standingOf(task: PublishTask, open: NodeConfirmation | undefined): Standing | undefined {
  if (open) return { phase: 'unknown', error: openText(task, open) };
  if (isSubmitted(task)) return { phase: 'complete', notice: submittedText(task) };
  return plannablePublishStates.has(task.state) ? undefined : { phase: 'blocked', error: texts.closed };
}

function openText({ state }: PublishTask, { receipt }: NodeConfirmation): string {
  if (!plannablePublishStates.has(state)) return '确认结果与预期不一致，只读核对；不会重复提交。';
  return receipt ? '确认后的节点、条款或终态回读不一致，请重新读取结果。' : '确认回执未知，尚未读到准确终态；不会自动重复确认。';
}

const submittedText = (task: PublishTask) =>
  postReviewStatus(task)?.notice ?? (task.taskMode === 'private_project' ? '内部项目已进入执行。' : '任务已提交，等待人工审核。');

interface Wish {
  readonly draft: TaskPublishDraft;
  readonly choices: ConfirmChoices;
  readonly isWhole: boolean;
  readonly detail: PublishTask;
  readonly active: PublishSession;
}

/** Fails with what the user has to do first. Only what the account holds is ever confirmed. */
function toCommand(wish: Wish): NodeConfirmation {
  const refusal = refusalOf(wish);
  if (refusal) throw new Error(refusal);
  const { draft, choices, isWhole, detail, active } = wish;
  const { taskMode: mode } = draft;
  const isMarket = mode === 'market';
  return {
    requestId: newRequestId(),
    sessionId: active.sessionId,
    taskId: detail.taskId,
    revision: active.publishRevision,
    mode,
    visibility: isMarket ? draft.publishVisibility : 'private',
    invite: isMarket && draft.publishVisibility === 'market' ? '' : normaliseInvitees(choices.inviteUserIds),
    nodes: isWhole ? [] : confirmPayloadNodes(active.nodeDrafts, mode),
    terms: isMarket
      ? { revisionLimit: Number(choices.revisionLimit), ...(isWhole && { deliveryDays: Number(choices.deliveryDays) }) }
      : undefined,
    decidedReview: decidedReviewOf(detail),
  };
}

function refusalOf({ draft, choices, isWhole, active }: Wish): string | undefined {
  const { createForm, solutionPlan, nodeDrafts, publishRevision } = active;
  const nodes = isWhole ? [] : nodeDrafts;
  const hasPlan = draft.planMarkdown.trim() !== '' && draft.planMarkdown === solutionPlan?.planMarkdown;
  const account = { ...draft, budget: createForm?.budget ?? '', skippedFields: createForm?.skippedFields ?? '' };
  const terms = { ...account, skippedFields: toggleSkippedField(account, 'nodes', isWhole) };
  const checks: readonly (() => string | false | undefined)[] = [
    () => !(hasPlan && isPlanConfirmedIn(active, draft.planTerms)) && '请先保存并人工确认当前方案。',
    () => !isSameMoney(draft.budget, account.budget) && '任务预算尚未与账号一致，请先保存。',
    () => !isSavedToAccount(draft, active) && '基础字段尚未与账号一致，请先返回任务信息保存。',
    () => ![undefined, publishRevision].includes(choices.expectedRevision) && '对话中的预览已过期，请重新读取后核对。',
    () =>
      !isWhole &&
      nodeFingerprint(draftNodesToPayload(draft.nodes, draft.taskMode)) !== nodeFingerprint(nodes) &&
      '本机节点尚未保存到账号，请返回方案页保存。',
    () => validateTaskPublishNodes(terms, serverNodesToDraftNodes(nodes))[0]?.text,
    () => draft.taskMode === 'market' && !/^[0-5]$/.test(choices.revisionLimit) && '返工次数上限须为0–5。',
  ];
  for (const check of checks) {
    const refusal = check();
    if (refusal) return refusal;
  }
  return undefined;
}

/** An earlier release also wrote down the first step, which may simply be taken again. */
function toConfirmation(value: unknown, sessionId: string, taskId: string): NodeConfirmation | undefined {
  const row = recordOrEmpty(value);
  const command = toSubmitCommand(row, sessionId, taskId);
  if (!command || row.kind === 'visibility') return undefined;
  return { ...command, nodes: readList(row.nodes) as ConfirmedNode[], terms: row.terms as NodeConfirmation['terms'] };
}

interface NodeConfirmOptions {
  readonly draft: TaskPublishDraft;
  /** Keeps a recovery copy of the draft. */
  readonly beforeConfirm: () => void;
}

/** The confirmation of this draft, read at once, and read again while it waits for its review. */
export function useNodeConfirm({ draft, beforeConfirm }: NodeConfirmOptions) {
  const controller = useSubmitController(createNodeConfirmController, draft);
  useReviewPoll(controller.detail?.state ?? '', controller.reread);
  useReviewSignals(draft.serverTaskId ?? '', controller.reread);
  return {
    ...controller,
    /** `beforeWrite` runs once, right before anything is sent. */
    confirm: (confirmed: TaskPublishDraft, choices: ConfirmChoices, beforeWrite?: () => void) =>
      controller.confirm(confirmed, choices, () => {
        beforeConfirm();
        beforeWrite?.();
      }),
  };
}
