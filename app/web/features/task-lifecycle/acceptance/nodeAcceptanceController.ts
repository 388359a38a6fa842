import { createLifecycleController } from '#web/features/task-lifecycle/lifecycleController.ts';
import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import { canReviewNode } from '#web/features/task-lifecycle/taskRules.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import {
  type NodeReview,
  type NodeReviewPayload,
  nodeReviewPayload,
  type ReviewDraft,
  type ReviewReceipt,
  rebasedReview,
  returned,
  reviewDraftOf,
  showsReview,
  storedReview,
  toReviewReceipt,
} from './nodeReview.ts';
import { type ReviewedNode, readReviewedNode } from './reviewedNode.ts';

export type NodeAcceptanceController = ReturnType<typeof createNodeAcceptanceController>;

/** The publisher passes a delivered node or returns it. */
export function createNodeAcceptanceController(taskId: BusinessId, nodeId: BusinessId) {
  const actor = currentUserId() ?? '';
  const controller = createLifecycleController<ReviewedNode, ReviewDraft, NodeReviewPayload, ReviewReceipt>({
    read: (signal) => readReviewedNode(taskId, nodeId, actor, signal),
    drafts: storedReview(actor, taskId, nodeId),
    draftOf: reviewDraftOf,
    offers: (seen) => canReviewNode(seen, actor),
    payload: nodeReviewPayload,
    async send({ payload, requestId }) {
      const receipt = toReviewReceipt(await taskApi.reviewNode(nodeId, payload, requestId));
      const isOfThis = receipt.requestKey === requestId && receipt.taskId === taskId && receipt.nodeId === nodeId;
      if (!isOfThis || Object.values(receipt).includes('')) throw new Error('验收回执不一致');
      return receipt;
    },
    confirms: (seen, review) => showsReview(seen, review, actor),
    said: confirmedText,
    stateOf: ({ node }) => [node.workflowState, node.delivery.version].join(),
    isSpent: ({ node: { review } }, { payload }) => review.version === payload.expectedSubmitVersion && review.status === returned,
    texts: {
      unread: '验收工作台不可用',
      refused: '验收被拒绝',
      unconfirmed: '验收结果未确认，原决定与请求已保留；请先核对结果。',
      answered: '已收到回执，但当前版本与验收记录尚未独立核对，请继续核对。',
      unsaved: '本机原请求保存失败，尚未提交验收。',
      undrafted: '本机保存失败，请保持页面打开并重试。',
      confirmedUnremoved: '验收已确认，本机草稿清理失败；下次打开会再次核对。',
      refusedUnremoved: '；本机保存失败，请保持页面打开',
    },
  });

  function adoptLatest() {
    const { data, draft } = controller.getState();
    if (data && draft) controller.edit(rebasedReview(draft, data));
  }
  return { ...controller, adoptLatest };
}

function confirmedText({ payload }: NodeReview, { task }: ReviewedNode): string {
  if (payload.action !== 'approve') return '验收意见已确认，负责人可按本次意见重新提交新版本。';
  return task.taskMode === 'private_project' ? '节点已验收通过；内部项目不放款。' : '验收已确认；资金结果请核对结算与渠道记录。';
}
