import { createLifecycleController, type LifecycleCommand, type LifecycleDraft } from '#web/features/task-lifecycle/lifecycleController.ts';
import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import { isVersion, toId } from '#web/features/task-lifecycle/taskRecords.ts';
import { canSubmitWholeDelivery, submissionOf } from '#web/features/task-lifecycle/taskRules.ts';
import { asRecord, pickNumber, type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { loadWholeDeliveryBundle, longestContent, type WholeDeliveryBundle } from './wholeBundle.ts';

export interface WholeDeliveryDraft extends LifecycleDraft<WholeDeliveryPayload, WholeDeliveryReceipt> {
  /** The formal version that it is based on; 0 before the first one. */
  readonly version: number;
  readonly content: string;
}

interface WholeDeliveryPayload {
  readonly content: string;
  readonly expectedSubmitVersion: number;
}

type WholeDeliveryReceipt = ReturnType<typeof toReceipt>;
type Submission = LifecycleCommand<WholeDeliveryPayload, WholeDeliveryReceipt>;
export type WholeDeliveryController = ReturnType<typeof createWholeDeliveryController>;

/**
 * The provider of a task without nodes delivers the whole of it, version by version. The service knows no request again here: only the
 * version that a submission is based on keeps it from taking effect twice.
 */
export function createWholeDeliveryController(taskId: BusinessId) {
  const actor = currentUserId() ?? '';
  const controller = createLifecycleController<WholeDeliveryBundle, WholeDeliveryDraft, WholeDeliveryPayload, WholeDeliveryReceipt>({
    read: (signal) => loadWholeDeliveryBundle(taskId, actor, signal),
    drafts: storedRecord('local', `tv-whole-delivery-v1:${actor}:${taskId}`, toDraft),
    draftOf: ({ version, whole }) => ({ version, content: whole.submitContent }),
    offers: (bundle) => canSubmitWholeDelivery(bundle, actor),
    payload: wholeDeliveryPayload,
    async send({ payload: { content, expectedSubmitVersion } }) {
      const receipt = toReceipt(await taskApi.submitWholeDelivery(taskId, content, { expectedSubmitVersion }));
      const isNext = receipt.submitNo === expectedSubmitVersion + 1;
      if (receipt.taskId !== taskId || !receipt.acceptanceId || !isNext) throw new Error('提交回执不一致，请核对正式记录');
      return receipt;
    },
    confirms: showsSubmission,
    said: () => '正式整单交付版本已回读确认；验收结果以当前服务端记录为准。',
    stateOf: ({ whole, version }) => [whole.state, version].join(),
    texts: {
      unread: '整单交付暂不可用',
      refused: '提交被拒绝，草稿已保留',
      unconfirmed: '本次提交结果未确认，原内容已保留。请核对正式记录；相同正文不能证明本次请求成功。',
      answered: '收到回执，但正式版本与正文尚未核对一致，请继续核对。',
      unsaved: '本机原提交保存失败，尚未发送整单交付。',
      undrafted: '本机保存失败，请保持页面打开并重试。',
      confirmedUnremoved: '服务端记录已确认，本机草稿清理失败；下次打开仍会核对。',
      refusedUnremoved: '；本机保存失败，请保持页面打开并重试',
    },
  });

  /** What was typed is to follow the version that the user has just looked at. */
  function adoptLatest() {
    const { data } = controller.getState();
    if (data) controller.edit({ version: data.version });
  }
  /** Nothing goes to a newer version than it was written for, nor again once it was answered. */
  function canResume(): boolean {
    const { held, data } = controller.getState();
    return (
      held !== undefined && !held.receipt && data?.version === held.payload.expectedSubmitVersion && canSubmitWholeDelivery(data, actor)
    );
  }
  return {
    ...controller,
    adoptLatest,
    canResume,
    resume: async () => void (canResume() && (await controller.resume())),
    /** Lets go of a submission whose outcome stays open. Its text stays for the next one. */
    async discard(shown: Submission) {
      await controller.discard(shown);
      const { held, confirmed } = controller.getState();
      if (!held && confirmed?.requestId !== shown.requestId) adoptLatest();
    },
  };
}

/** What the provider sends. Fails with what is missing. */
export function wholeDeliveryPayload(draft: WholeDeliveryDraft, { version }: WholeDeliveryBundle): WholeDeliveryPayload {
  const content = draft.content.trim();
  if (draft.version !== version) throw new Error('交付版本已变化，请先核对当前正式记录');
  if (!content) throw new Error('请填写交付说明');
  if (content.length > longestContent) throw new Error('交付说明最多20000字');
  return { content, expectedSubmitVersion: version };
}

function toReceipt(answer: unknown) {
  const row = recordOrEmpty(answer);
  return { taskId: toId(row.taskId), acceptanceId: toId(row.acceptanceId), submitNo: pickNumber(row, 'submitNo') };
}

/** Whether the service's records show this very submission. The same words may have been sent from elsewhere: without its receipt, never. */
const showsSubmission = ({ task, whole, version }: WholeDeliveryBundle, { payload, receipt }: Submission): boolean =>
  receipt !== undefined &&
  version === receipt.submitNo &&
  whole.submitContent === payload.content &&
  [1, 2, 3].includes(submissionOf(task, version)?.status ?? 0);

function toDraft(value: unknown): WholeDeliveryDraft | undefined {
  const { version, content, pending } = recordOrEmpty(value);
  if (!isVersion(version) || typeof content !== 'string' || content.length > longestContent) return undefined;
  return { version, content, pending: toSubmission(recordOrEmpty(pending)) };
}

function toSubmission({ requestId, payload, receipt }: Row): Submission | undefined {
  const { content, expectedSubmitVersion } = recordOrEmpty(payload);
  if (typeof requestId !== 'string' || typeof content !== 'string' || !isVersion(expectedSubmitVersion)) return undefined;
  return { requestId, payload: { content, expectedSubmitVersion }, receipt: asRecord(receipt) && toReceipt(receipt) };
}
