import { isAsSent } from '#web/shared/commands/isAsSent.ts';
import { centsText, parseCents, parseMoneyToCents } from '#web/shared/format/money.ts';
import { moneyText } from '#web/shared/format/text.ts';
import type { FundingPatch, FundingReadiness, NodePatch } from './escrowApi.ts';

/** The texts of a node that may still be missing. */
export type NodeText = 'nodeTitle' | 'expectedOutput' | 'timeRequirement';

/** A node in the form that fills in what is missing, with what was typed so far. */
export type FundingFillRow = Readonly<ReturnType<typeof fundingFillRows>[number]>;

/** What the service writes where nobody has written anything yet. */
const placeholders: Readonly<Record<NodeText, RegExp>> = {
  nodeTitle: /^((节点|补充节点)\s*\d+)?$/,
  expectedOutput: /^(交付物待补充|请补充交付物|验收标准待补充)?$/,
  timeRequirement: /^$/,
};
const textNames = { nodeTitle: '名称', expectedOutput: '交付物', timeRequirement: '时限' } satisfies Record<NodeText, string>;
const nodeTexts = Object.keys(textNames) as NodeText[];

const isMissing = (name: NodeText, text: string) => placeholders[name].test(text.trim());
const amountAsRead = (amount: string) => {
  const cents = parseCents(amount);
  return cents === undefined ? '' : centsText(cents).replace('.00', '');
};

export const fundingFillRows = ({ nodes }: FundingReadiness) =>
  nodes.flatMap((node, index) => {
    if (!node.nodeId) return [];
    const textOf = (name: NodeText) => (isMissing(name, node[name]) ? '' : node[name]);
    return {
      node,
      seq: node.seq ?? index + 1,
      /** Empty while the node has no name of its own. */
      title: textOf('nodeTitle').slice(0, 40),
      missing: nodeTexts.filter((name) => isMissing(name, node[name])),
      typed: {
        nodeTitle: textOf('nodeTitle'),
        expectedOutput: textOf('expectedOutput'),
        timeRequirement: textOf('timeRequirement'),
        amount: amountAsRead(node.allocatedAmount),
      },
    };
  });

export const budgetAsRead = ({ budgetAmount }: FundingReadiness): string => amountAsRead(budgetAmount);

/** What is to be saved, or what the user still has to do. */
export function nodesPatch(rows: readonly FundingFillRow[], amountLocked: boolean): FundingPatch | string {
  const nodes: NodePatch[] = [];
  for (const { node, seq, missing, typed } of rows) {
    const blank = missing.find((name) => isMissing(name, typed[name]));
    if (blank) return `请填写节点 ${seq} 的${textNames[blank]}`;
    const cents = positiveCents(typed.amount);
    if (!amountLocked && !cents) return `节点 ${seq} 的金额需大于 0，最多两位小数`;
    const texts = missing.map((name) => [name, typed[name].trim()] as const);
    const isAmountNew = !amountLocked && cents && cents !== parseCents(node.allocatedAmount);
    if (texts.length > 0 || isAmountNew) {
      nodes.push({ nodeId: node.nodeId, ...Object.fromEntries(texts), ...(isAmountNew && { allocatedAmount: cents / 100 }) });
    }
  }
  return nodes.length > 0 ? { kind: 'nodes', nodes } : '没有需要补齐的内容';
}

export function budgetPatch(typed: string, { budgetAmount }: FundingReadiness): FundingPatch | string {
  const cents = positiveCents(typed);
  if (!cents) return '请填写大于 0 的任务金额，最多两位小数';
  return cents === parseCents(budgetAmount) ? '任务金额没有变化' : { kind: 'budget', budgetAmount: cents / 100 };
}

/** What all nodes cost together; empty while one of the amounts cannot be read. */
export function nodesTotal(rows: readonly FundingFillRow[]): string {
  const amounts = rows.map(({ typed }) => positiveCents(typed.amount) ?? Number.NaN);
  const total = amounts.reduce((sum, cents) => sum + cents, 0);
  return Number.isSafeInteger(total) ? moneyText(total / 100) : '';
}

/** Whether what was read shows what was to be saved. */
export const isSaved = (patch: FundingPatch, funding: FundingReadiness | undefined): boolean =>
  patch.kind === 'budget'
    ? isAsSent({ budgetAmount: patch.budgetAmount }, funding)
    : patch.nodes.every((node) =>
        isAsSent(
          node,
          funding?.nodes.find(({ nodeId }) => nodeId === node.nodeId),
        ),
      );

function positiveCents(typed: string): number | undefined {
  const cents = parseMoneyToCents(typed);
  return cents ? cents : undefined;
}
