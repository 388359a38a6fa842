import { amountOf, isUnpaid, nodesOf, type Piece, type Task } from './records.ts';

/** Titles and outputs that stand for missing ones. */
const placeholders = /^((节点|补充节点)\s*\d+|交付物待补充|请补充交付物|验收标准待补充)?$/;

/** Whether the reward of a task can be put into escrow, and what is missing. An order fixes the amounts while it is open. */
export function fundingOf(task: Task, amountLocked: boolean) {
  const nodes = nodesOf(task);
  const missing = nodes.length > 0 ? nodes.flatMap(missingIn) : amountOf(task) > 0 ? [] : ['任务金额尚未填写'];
  return {
    taskId: task.id,
    ready: missing.length === 0,
    patchable: isUnpaid(task),
    amountLocked,
    wholeDelivery: nodes.length === 0,
    budgetAmount: amountOf(task),
    missing: missing.map((message) => ({ message })),
    nodes: nodes.map((node, index) => ({
      nodeId: node.id,
      seq: index + 1,
      nodeTitle: node.title,
      expectedOutput: node.output,
      timeRequirement: timeOf(node),
      allocatedAmount: node.amount,
    })),
  };
}

function missingIn({ title, output, amount }: Piece, index: number): string[] {
  const gaps = [
    ['名称', placeholders.test(title.trim())],
    ['交付物', placeholders.test(output.trim())],
    ['金额', amount <= 0],
  ] as const;
  return gaps.filter(([, isMissing]) => isMissing).map(([what]) => `节点 ${index + 1} 缺少${what}`);
}

/** When a piece has to be delivered, in the publisher's words if there are any. */
export const timeOf = ({ formal, days }: Piece) => String(formal?.timeRequirement || `领取后 ${days} 天内交付`);
