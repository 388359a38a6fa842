import { readTaskDetail } from '#web/features/task-lifecycle/readTaskDetail.ts';
import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { type TextRule, textByRules } from '#web/shared/format/textByRules.ts';
import { type LedgerRow, toFinalConfirmation, toLedgerRow, toNodeSettlement } from './settlementRecords.ts';

export type SettledNode = Awaited<ReturnType<typeof readSettledNode>>;

/** Where the money of a node went. Nothing here moves any. */
export const createNodeSettlementController = (taskId: BusinessId, nodeId: BusinessId) =>
  createRecordController({
    read: (signal) => readSettledNode(taskId, nodeId, signal),
    fallback: '节点结算读取失败',
    explain: (message) => textByRules(message, refusals),
  });

const refusals: readonly TextRule[] = [
  [['无权', '权限'], '结算参与方门禁未通过：'],
  [['不存在'], '结算对象不存在：'],
  [['对账', '差额', '流水'], '资金对账异常：'],
];

async function readSettledNode(taskId: BusinessId, nodeId: BusinessId, signal: AbortSignal) {
  if (!taskId || !nodeId) throw new Error('任务或节点 ID 缺失，无法读取结算进度。');
  // Where it cannot be read, the settlement has sums of its own.
  const gate = taskApi.getTaskFinalConfirmation(taskId, { signal }).then(toFinalConfirmation, () => undefined);
  const settlement = taskApi.getNodeSettlement(nodeId, { signal }).then(toNodeSettlement);
  // The failure of the task tells more than that of the settlement.
  settlement.catch(() => {});
  return { nodeId, task: await readTaskDetail(taskId, { signal }), settlement: await settlement, gate: await gate };
}

/** The state of the task itself. */
export const taskStateOf = ({ gate, settlement, task }: SettledNode): string =>
  gate?.workflowState || settlement.taskState || task.taskWorkflowState || task.workflowState;

/** The nodes as they were planned. The market's view and that of those who work on the task tell of them in different ways. */
function plannedNodesOf({ decomposeDraftNodes, nodes }: TaskDetail) {
  if (decomposeDraftNodes.length === 0) {
    return nodes.map(({ nodeSeq, nodeTitle, ...node }) => ({ ...node, seq: nodeSeq, title: nodeTitle, settlement: undefined }));
  }
  return decomposeDraftNodes.map(({ key, seq, title, allocatedAmount, settlement }) => ({
    id: key,
    seq,
    title,
    allocatedAmount,
    settlement,
  }));
}

/** What the node was to pay. Less was paid where the platform has decided so; empty when the plan does not name it. */
export const plannedAmountOf = ({ task, nodeId }: SettledNode): string =>
  plannedNodesOf(task).find(({ id }) => id === nodeId)?.allocatedAmount ?? '';

/** The node's place among those of its task, as "03"; its id when it has none. */
export function nodeSeqLabel(task: TaskDetail, nodeId: string): string {
  const nodes = plannedNodesOf(task);
  const index = nodes.findIndex(({ id }) => id === nodeId);
  return index < 0 ? nodeId : String(nodes[index]?.seq ?? index + 1).padStart(2, '0');
}

/** What each node was paid. Where the service does not list them they come from the plan, and of this one the settlement is known. */
export function ledgerOf({ nodeId, task, settlement }: SettledNode): readonly LedgerRow[] {
  if (settlement.nodes.length > 0) return settlement.nodes;
  const { state, id, releaseLedgerId } = settlement;
  const known = { state, releaseLedgerId, settlementNo: id && `SET-${id}` };
  return plannedNodesOf(task).map((node) => ({
    ...toLedgerRow({ originalAmount: node.allocatedAmount, ...node.settlement, nodeId: node.id, nodeTitle: node.title }),
    ...(node.id === nodeId && known),
  }));
}

export const timeLimitText = (estimatedSeconds: number): string =>
  estimatedSeconds > 0 ? `预计 ${Math.ceil(estimatedSeconds / 60)} 分钟` : '按服务端实时处理';
