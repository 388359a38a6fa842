import { expect, test } from 'vitest';
import { normalizeSettlement } from './settlementReceipt.ts';

const receipt = {
  ...{ serviceOrderId: '7001', status: 'settled', settled: true, externalTransfer: false, orderVersion: 14 },
  ...{ settlementId: '4410', acceptanceId: '2206' },
  ...{ grossAmount: '100.00', commissionRate: '0.05', commissionAmount: '5.00', sellerAmount: 95 },
};
const view = (fields: object = {}) =>
  normalizeSettlement({ settled: true, settlementAvailable: true, settlement: { ...receipt, ...fields } }, '7001');

const amounts = (grossAmount: unknown, commissionRate: unknown, commissionAmount: unknown, sellerAmount: unknown) => ({
  ...{ grossAmount, commissionRate, commissionAmount, sellerAmount },
});

test.each([
  [amounts(100, 0.05, 5, 95), { gross: '100.00', rate: '5%', commission: '5.00', seller: '95.00' }],
  [amounts('0.01', '0.5', '0.01', '0'), { gross: '0.01', rate: '50%', commission: '0.01', seller: '0.00' }],
  [amounts('99999999.99', '0.125', '12500000', '87499999.99'), { gross: '99999999.99', rate: '12.5%' }],
  [amounts('300', '0.00333333', '1', '299'), { rate: '0.333333%' }],
  [amounts('300', '0', '0', '300'), { rate: '0%' }],
])('sums that add up are shown: %j', (fields, shown) => expect(view(fields).receipt).toMatchObject(shown));

test.each([
  ['结算金额核对失败', amounts('100.00', '0.05', '5.00', '95.01')],
  ['结算金额核对失败', amounts('100000000.00', '0', '0', '100000000.00')],
  ['结算金额核对失败', amounts('0', '0', '0', '0')],
  ['结算金额核对失败', amounts('1', '1.1', '1.1', '0')],
  ['结算金额精度异常', { commissionRate: '0.050000001' }],
  ['结算金额格式无效', { grossAmount: '-100' }],
  ['结算金额格式无效', { grossAmount: '1e2' }],
  ['结算金额格式无效', { grossAmount: ' 100' }],
  ['结算金额格式无效', { grossAmount: null }],
  ['结算回执与订单不一致', { externalTransfer: true }],
  ['结算回执与订单不一致', { serviceOrderId: '7002' }],
  ['结算编号超出范围', { settlementId: '9223372036854775808' }],
])('a receipt is refused with %s: %j', (fault, fields) => expect(() => view(fields)).toThrow(fault));

test.each([
  ['结算记录格式无效', []],
  ['结算状态未确认', { settled: 1, settlementAvailable: true }],
  ['结算状态与记录不一致', { settled: false, settlementAvailable: true, settlement: receipt }],
  ['结算记录格式无效', { settled: true, settlementAvailable: true, settlement: null }],
])('an answer is refused with %s: %j', (fault, answer) => expect(() => normalizeSettlement(answer, '7001')).toThrow(fault));
