import type { Fault } from '#web/features/task-publish/faults.ts';
import { isFieldSkipped, type TaskPublishDraft, type TaskPublishDraftNode } from '#web/features/task-publish/taskDraft.ts';
import { isPositiveMoney, parseMoneyToCents, plainMoneyText } from '#web/shared/format/money.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { isDeliveryDays } from './deliveryDays.ts';
import { parseNodeDependencies } from './nodeMapping.ts';

type NodeTerms = Pick<TaskPublishDraft, 'budget' | 'skippedFields' | 'taskMode' | 'nodes'>;

/** What keeps these nodes from being saved or confirmed, in the order of the form. */
export function validateTaskPublishNodes(draft: NodeTerms, nodes: readonly TaskPublishDraftNode[] = draft.nodes): readonly Fault[] {
  const isWhole = isFieldSkipped(draft, 'nodes');
  const hasOpenBudget = isFieldSkipped(draft, 'budget');
  const sequence = nodes.map(({ seq }) => seq);
  const known = new Set(sequence);

  const ofEachNode = nodes.flatMap((node, at) => {
    const { id: nodeId, seq, allocatedAmount } = node;
    const needed = parseNodeDependencies(node);
    const checks: readonly (readonly [fails: boolean, field: keyof TaskPublishDraftNode, text: string])[] = [
      [!isCount(seq) || sequence.indexOf(seq) < at, 'seq', '顺序必须是唯一正整数'],
      [!hasMeaningfulTitle(node), 'nodeTitle', '需要明确名称'],
      [!isWhole && !node.expectedOutput.trim(), 'expectedOutput', '需要交付物'],
      draft.taskMode === 'market'
        ? [!isDeliveryDays(node.deliveryDays) && !(isWhole && !node.deliveryDays.trim()), 'deliveryDays', '交付时限须为 1–365 天']
        : [!isWhole && !node.timeRequirement.trim(), 'timeRequirement', '需要时限说明'],
      [
        !isPositiveMoney(allocatedAmount) && (allocatedAmount.trim() !== '' || !(hasOpenBudget || isWhole)),
        'allocatedAmount',
        '金额必须大于 0，最多两位小数',
      ],
      [!needed.every(isCount), 'dependsOnCsv', '前置节点格式不正确'],
      [needed.includes(seq), 'dependsOnCsv', '不能依赖自身'],
      [!needed.every((other) => known.has(other)), 'dependsOnCsv', '依赖了不存在的节点'],
    ];
    return checks.filter(([fails]) => fails).map(([, field, text]) => ({ nodeId, field, text: `节点 ${at + 1}${text}` }));
  });
  const ofAll = [
    nodes.length === 0 && !isWhole && '至少添加一个任务节点，或选择整单交付',
    hasCycle(nodes) && '节点依赖存在环路',
    !hasOpenBudget && !isWhole && budgetError(draft.budget, nodes),
  ];
  return [...ofEachNode, ...ofAll.flatMap((text) => (text ? [{ text }] : []))];
}

const isCount = (value: number) => Number.isSafeInteger(value) && value > 0;

const hasMeaningfulTitle = ({ nodeTitle }: TaskPublishDraftNode) => !/^(?:(?:补充)?节点\s*\d*)?$/.test(nodeTitle.trim());

function budgetError(budget: string, nodes: readonly TaskPublishDraftNode[]): string | undefined {
  if (!isPositiveMoney(budget)) return '任务预算无效';
  const sum = nodes.reduce((cents, { allocatedAmount }) => cents + (parseMoneyToCents(allocatedAmount) ?? 0), 0);
  return sum === parseMoneyToCents(budget)
    ? undefined
    : `节点金额合计需等于任务预算（当前 ${moneyText(sum / 100)} / ${moneyText(plainMoneyText(budget))}）`;
}

/** Takes away every node that waits for none of those left. What then remains waits in a circle. */
function hasCycle(nodes: readonly TaskPublishDraftNode[]): boolean {
  const waiting = new Map(nodes.map((node) => [node.seq, parseNodeDependencies(node)]));
  for (let size = -1; size !== waiting.size; ) {
    size = waiting.size;
    for (const [seq, needed] of waiting) if (!needed.some((other) => waiting.has(other))) waiting.delete(seq);
  }
  return waiting.size > 0;
}
