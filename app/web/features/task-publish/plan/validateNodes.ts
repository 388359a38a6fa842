import { isFieldSkipped, type TaskPublishDraft, type TaskPublishDraftNode } from '#web/features/task-publish/taskDraft.ts';
import { isPositiveMoney, parseMoneyToCents, plainMoneyText } from '#web/shared/format/money.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { isDeliveryDays } from './deliveryDays.ts';
import { parseNodeDependencies } from './nodeMapping.ts';

type NodeTerms = Pick<TaskPublishDraft, 'budget' | 'skippedFields' | 'taskMode' | 'nodes'>;

/** What keeps these nodes from being saved or confirmed, in the order of the form. */
export function validateTaskPublishNodes(draft: NodeTerms, nodes: readonly TaskPublishDraftNode[] = draft.nodes): readonly string[] {
  const isWhole = isFieldSkipped(draft, 'nodes');
  const hasOpenBudget = isFieldSkipped(draft, 'budget');
  const sequence = nodes.map(({ seq }) => seq);
  const known = new Set(sequence);

  const errors = [
    nodes.length === 0 && !isWhole && '至少添加一个任务节点，或选择整单交付',
    ...nodes.flatMap((node, at) => {
      const { seq, allocatedAmount } = node;
      const needed = parseNodeDependencies(node);
      const checks: readonly (readonly [fails: boolean, text: string])[] = [
        [!isCount(seq) || sequence.indexOf(seq) < at, '顺序必须是唯一正整数'],
        [!hasMeaningfulTitle(node), '需要明确名称'],
        [!isWhole && !node.expectedOutput.trim(), '需要交付物'],
        draft.taskMode === 'market'
          ? [!isDeliveryDays(node.deliveryDays) && !(isWhole && !node.deliveryDays.trim()), '交付时限须为 1–365 天']
          : [!isWhole && !node.timeRequirement.trim(), '需要时限说明'],
        [
          !isPositiveMoney(allocatedAmount) && (allocatedAmount.trim() !== '' || !(hasOpenBudget || isWhole)),
          '金额必须大于 0，最多两位小数',
        ],
        [!needed.every(isCount), '前置节点格式不正确'],
        [needed.includes(seq), '不能依赖自身'],
      ];
      return checks.map(([fails, text]) => fails && `节点 ${at + 1}${text}`);
    }),
    ...nodes.map((node, at) => !parseNodeDependencies(node).every((seq) => known.has(seq)) && `节点 ${at + 1}依赖了不存在的节点`),
    hasCycle(nodes) && '节点依赖存在环路',
    !hasOpenBudget && !isWhole && budgetError(draft.budget, nodes),
  ];
  return [...new Set(errors.filter((text) => text !== false && text !== undefined))];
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
