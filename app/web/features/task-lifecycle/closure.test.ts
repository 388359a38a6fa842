import { expect, test } from 'vitest';
import { closureDateTime, isFinalConfirmable, isSettled, settlementLabel, settlementState } from './closure.ts';

test.each([
  [undefined, '', '状态待回读'],
  [{}, '', '状态待回读'],
  [{ settled: true, settlementState: 'failed' }, 'succeeded', '已结算'],
  [{ settlementState: 'Released ' }, 'released', '已结算'],
  [{ settlementState: '', state: 'running', status: 2 }, 'failed', '结算失败'],
  [{ status: '1' }, 'succeeded', '已结算'],
  [{ state: 'manual_review' }, 'manual_review', '待财务复核'],
  [{ state: 'Frozen' }, 'frozen', 'frozen'],
])('the settlement %j is "%s"', (record, state, label) => {
  expect([settlementState(record), settlementLabel(settlementState(record)), isSettled(record)]).toEqual([
    state,
    label,
    label === '已结算',
  ]);
});

const done = { nodeTotal: 2, completedNodeCount: 2, settledNodeCount: '2' };
test.each([
  [undefined, false],
  [{ ...done, finalConfirmable: false, readyToConfirm: true }, false],
  [{ readyToConfirm: true }, true],
  [done, true],
  [{ ...done, nodeTotal: undefined, nodes: [{}, {}] }, true],
  [{ ...done, settledNodeCount: 1 }, false],
  [{ ...done, activeDisputeCount: 1 }, false],
  [{ ...done, reconciliationDifference: -0.01 }, false],
  [{ nodeTotal: 0 }, false],
])('with the gate %j the task can be confirmed: %s', (gate, expected) => {
  expect(isFinalConfirmable(gate)).toBe(expected);
});

test('what the closing pages read from answers', () => {
  expect([closureDateTime(''), closureDateTime(null, '—'), closureDateTime('下周')]).toEqual(['服务端暂未返回', '—', '下周']);
  expect(closureDateTime('2025-09-20 18:00:00')).toBe('2025-09-20\u00a018:00');
});
