import { createLifecycleController } from '#web/features/task-lifecycle/lifecycleController.ts';
import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import { canDeliverNode } from '#web/features/task-lifecycle/taskRules.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { type DeliveredNode, readDeliveredNode } from './deliveredNode.ts';
import {
  draftFromFormalVersion,
  type NodeDeliveryDraft,
  type NodeDeliveryPayload,
  type NodeDeliveryReceipt,
  nodeDeliveryPayload,
  showsDelivery,
  storedDelivery,
  toDeliveryReceipt,
} from './nodeDeliveryDraft.ts';

export type NodeDeliveryController = ReturnType<typeof createNodeDeliveryController>;

/** The owner of a node delivers it, version by version. */
export function createNodeDeliveryController(taskId: BusinessId, nodeId: BusinessId) {
  const actor = currentUserId() ?? '';
  const controller = createLifecycleController<DeliveredNode, NodeDeliveryDraft, NodeDeliveryPayload, NodeDeliveryReceipt>({
    read: (signal) => readDeliveredNode(taskId, nodeId, actor, signal),
    drafts: storedDelivery(actor, taskId, nodeId),
    draftOf: draftFromFormalVersion,
    offers: (seen) => canDeliverNode(seen, actor),
    payload: nodeDeliveryPayload,
    async send({ payload, requestId }) {
      const receipt = toDeliveryReceipt(await taskApi.submitNode(nodeId, payload, requestId));
      const isNext = receipt.submitVersion === payload.expectedSubmitVersion + 1;
      if (receipt.nodeId !== nodeId || receipt.taskId !== taskId || !isNext) throw new Error('提交回执不一致，请核对服务端结果');
      return receipt;
    },
    confirms: showsDelivery,
    said: () => '正式交付版本已由服务端回读确认，等待发布方验收。',
    stateOf: ({ node }) => [node.workflowState, node.delivery.version].join(),
    texts: {
      unread: '交付读取失败',
      refused: '提交被拒绝，草稿已保留',
      unconfirmed: '提交结果尚未确认，草稿和原请求已保留，请先核对提交结果。',
      answered: '回执已收到，但正式版本尚未独立确认，请核对提交结果。',
      unsaved: '本机草稿保存失败，尚未提交；请重试保存后提交。',
      undrafted: '本机草稿保存失败，请保持页面打开并重试；提交前必须保存原请求。',
      confirmedUnremoved: '正式版本已确认，但本机草稿清理失败；下次打开会再次核对。',
      refusedUnremoved: '；本机保存失败，请保持页面打开并重试',
    },
  });

  /** The draft is to follow the version that was delivered from elsewhere meanwhile. */
  function adoptLatest() {
    const { data } = controller.getState();
    if (data) controller.edit({ expectedVersion: data.node.delivery.version });
  }
  return { ...controller, adoptLatest };
}
