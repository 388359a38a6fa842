import { expect, test } from 'vitest';
import type { FundingReadiness } from './escrowApi.ts';
import { budgetPatch, type FundingFillRow, fundingFillRows, nodesPatch, nodesTotal } from './fundingFill.ts';

const node = { nodeId: '1', seq: 1, nodeTitle: '选题', expectedOutput: '清单', timeRequirement: '3 天', allocatedAmount: '12.50' };
const funding: FundingReadiness = {
  taskId: '11',
  ready: false,
  patchable: true,
  amountLocked: false,
  wholeDelivery: false,
  budgetAmount: '100',
  missing: [],
  nodes: [node, { ...node, nodeId: '2', seq: undefined, nodeTitle: '补充节点 2', expectedOutput: '交付物待补充' }, { ...node, nodeId: '' }],
};
const rows = fundingFillRows(funding);
const type = (typed: Partial<FundingFillRow['typed']>) =>
  rows.map((row, at) => (at === 1 ? { ...row, typed: { ...row.typed, ...typed } } : row));
const texts = { nodeTitle: ' 写稿 ', expectedOutput: '初稿' };

test.each([
  ['a placeholder as a name', { nodeTitle: '节点 2' }, '请填写节点 2 的名称'],
  ['no output', { nodeTitle: '写稿' }, '请填写节点 2 的交付物'],
  ['no amount', { ...texts, amount: '0' }, '节点 2 的金额需大于 0，最多两位小数'],
  ['the same amount', texts, { kind: 'nodes', nodes: [{ nodeId: '2', nodeTitle: '写稿', expectedOutput: '初稿' }] }],
  ['a new amount', { ...texts, amount: '1,250.5' }, { nodes: [{ nodeId: '2', nodeTitle: '写稿', allocatedAmount: 1250.5 }] }],
])('the nodes with %s', (_name, typed, patch) => {
  const made = nodesPatch(type(typed), false);
  if (typeof patch === 'string') expect(made).toBe(patch);
  else expect(made).toMatchObject(patch);
});

test('the total stands once every amount can be read', () => {
  expect([nodesTotal(rows), nodesTotal(type({ amount: '1.234' }))]).toEqual(['¥25', '']);
});

test.each([
  ['0', '请填写大于 0 的任务金额，最多两位小数'],
  ['100.00', '任务金额没有变化'],
  ['120', { kind: 'budget', budgetAmount: 120 }],
])('a budget of %s', (typed, patch) => {
  expect(budgetPatch(typed, funding)).toEqual(patch);
});
