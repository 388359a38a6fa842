import { createLifecycleController, type LifecycleCommand, type LifecycleDraft } from '#web/features/task-lifecycle/lifecycleController.ts';
import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import { isVersion, toId } from '#web/features/task-lifecycle/taskRecords.ts';
import { canReviewWholeDelivery, submissionOf, workflowStateOf } from '#web/features/task-lifecycle/taskRules.ts';
import { asRecord, pickText, type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { longestReason } from './nodeReview.ts';
import { canReturnWhole, isPrivate, type ReviewedWhole, readReviewedWhole, toWholeSettlement } from './reviewedWhole.ts';

export type WholeAcceptanceController = ReturnType<typeof createWholeAcceptanceController>;
export type WholeReviewAction = keyof typeof wholeDecisionLabels;
export const wholeDecisionLabels = { approve: '验收通过', reject: '退回重交' };

export interface WholeReviewDraft extends LifecycleDraft<WholeReviewPayload, WholeReviewReceipt> {
  readonly reason: string;
  /** Empty until the publisher has decided. */
  readonly action: WholeReviewAction | '';
}

interface WholeReviewPayload {
  readonly action: WholeReviewAction;
  readonly reason: string;
  readonly expectedSubmitVersion: number;
}

type WholeReviewReceipt = ReturnType<typeof toReceipt>;
type WholeReview = LifecycleCommand<WholeReviewPayload, WholeReviewReceipt>;

/** What the task has become once the decision is carried out. */
const outcomes = {
  approve: { workflowState: 'accepted', status: 2 },
  reject: { workflowState: 'in_progress', status: 3 },
};

/** The publisher of a task without nodes accepts what was delivered for it, which pays the provider, or returns it. */
export function createWholeAcceptanceController(taskId: BusinessId) {
  const actor = currentUserId() ?? '';
  const controller = createLifecycleController<ReviewedWhole, WholeReviewDraft, WholeReviewPayload, WholeReviewReceipt>({
    read: (signal) => readReviewedWhole(taskId, actor, signal),
    drafts: storedRecord('local', `tv-whole-review-v1:${actor}:${taskId}`, toDraft),
    draftOf: () => ({ reason: '', action: '' }),
    offers: (seen) => canReviewWholeDelivery(seen, actor),
    payload({ action, reason }, seen) {
      validateWholeReview(action, reason, seen);
      return { action, reason: reason.trim(), expectedSubmitVersion: seen.version };
    },
    async send({ requestId, payload: { action, reason, expectedSubmitVersion } }) {
      const receipt = toReceipt(await taskApi.reviewWholeDelivery(taskId, action, reason, { expectedSubmitVersion, requestId }));
      const isOfThis = receipt.taskId === taskId && receipt.workflowState === outcomes[action].workflowState;
      if (!isOfThis || !receipt.acceptanceId) throw new Error('验收回执不一致');
      return receipt;
    },
    confirms: showsWholeReview,
    said: confirmedText,
    stateOf: ({ task, whole, version }) => [workflowStateOf(task), whole.state, version].join(),
    isSpent: ({ task }, { payload }) => submissionOf(task, payload.expectedSubmitVersion)?.status === outcomes.reject.status,
    texts: {
      unread: '整单验收暂不可用',
      refused: '验收被拒绝',
      unconfirmed: '验收结果未确认，原决定、版本和请求号已保留。请先核对记录。',
      answered: '已收到回执，正式版本或结算记录尚未核对一致，请继续核对。',
      unsaved: '本机请求保存失败，尚未发送验收。',
      undrafted: '本机保存失败，请保持页面打开并重试。',
      confirmedUnremoved: '正式记录已确认，本机记录清理失败，下次打开会重新核对。',
      refusedUnremoved: '；本机保存失败，请保持页面打开',
    },
  });

  /** A decision goes to no other version than its own. One that was lost on the way back is only answered again. */
  function canResume(): boolean {
    const { held, data } = controller.getState();
    if (!held || held.receipt || data?.version !== held.payload.expectedSubmitVersion) return false;
    return held.payload.action === 'approve' || canReviewWholeDelivery(data, actor);
  }
  return {
    ...controller,
    canResume,
    resume: async () => void (canResume() && (await controller.resume())),
    async decide(action: WholeReviewAction) {
      controller.edit({ action });
      await controller.submit();
    },
  };
}

/** Fails with what keeps the publisher from this decision. */
export function validateWholeReview(action: string, reason: string, seen: ReviewedWhole): asserts action is WholeReviewAction {
  if (action !== 'approve' && action !== 'reject') throw new Error('请选择验收决定');
  if (reason.length > longestReason) throw new Error('原因最多1000字');
  if (action === 'approve') return;
  if (!reason.trim()) throw new Error('请填写具体返工意见');
  if (!canReturnWhole(seen)) throw new Error('返工次数已用完，请验收通过或申请平台介入');
}

function confirmedText({ payload: { action } }: WholeReview, seen: ReviewedWhole): string {
  if (action === 'reject') return '本版已退回，承接方可按意见提交新版本。';
  return isPrivate(seen) ? '整单已验收通过；内部项目不放款。' : '整单验收与结算记录已回读确认；实际到账以渠道记录为准。';
}

function toReceipt(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    taskId: toId(row.taskId),
    acceptanceId: toId(row.acceptanceId),
    workflowState: pickText(row, 'workflowState').toLowerCase(),
    settlement: toWholeSettlement(row.settlement),
  };
}

/** Whether the service's records show this very decision, and after an acceptance that the money went where the receipt says. */
function showsWholeReview(seen: ReviewedWhole, { payload: { action, reason, expectedSubmitVersion }, receipt }: WholeReview): boolean {
  const { task, whole, version } = seen;
  const isReviewed = version === expectedSubmitVersion && submissionOf(task, version)?.status === outcomes[action].status;
  if (!receipt || !isReviewed) return false;
  if (action === 'reject') return whole.rejectReason === reason;
  return isPrivate(seen) || (workflowStateOf(task) === 'accepted' && isSettledAs(seen, receipt));
}

/** Fails when nobody knows where the money is: an acceptance that has come true would be let go of. */
function isSettledAs({ task, settlement }: ReviewedWhole, receipt: WholeReviewReceipt): boolean {
  if (settlement?.failure) throw settlement.failure;
  const found = settlement?.data;
  const { taskId: _task, ...ids } = receipt.settlement;
  return found?.taskId === task.taskId && Object.entries(ids).every(([name, id]) => id !== '' && found[name as keyof typeof ids] === id);
}

function toDraft(value: unknown): WholeReviewDraft | undefined {
  const { reason, action, pending } = recordOrEmpty(value);
  if (typeof reason !== 'string' || reason.length > longestReason) return undefined;
  return { reason, action: toAction(action) ?? '', pending: toReview(recordOrEmpty(pending)) };
}

function toReview({ requestId, payload, receipt }: Row): WholeReview | undefined {
  const { reason, expectedSubmitVersion, ...decided } = recordOrEmpty(payload);
  const action = toAction(decided.action);
  if (typeof requestId !== 'string' || !action || typeof reason !== 'string' || !isVersion(expectedSubmitVersion)) return undefined;
  return { requestId, payload: { action, reason, expectedSubmitVersion }, receipt: asRecord(receipt) && toReceipt(receipt) };
}

const toAction = (value: unknown): WholeReviewAction | undefined => (value === 'approve' || value === 'reject' ? value : undefined);
