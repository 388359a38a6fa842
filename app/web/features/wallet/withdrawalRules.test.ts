import { expect, test } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { type WalletWithdrawal, walletApi } from './walletApi.ts';
import { amountErrorOf, canSync, failureLineOf, nameErrorOf, requestOf, standingOf, stepsOf, waitsForReceipt } from './withdrawalRules.ts';

async function summaryWith(fields: object = {}) {
  serve(() => json({ code: 0, data: { availableBalance: '3286.50', minWithdrawAmount: 10, nameRequiredAmount: '2000', ...fields } }));
  return walletApi.summary();
}

async function withdrawalWith(fields: object): Promise<WalletWithdrawal> {
  serve(() => json({ code: 0, data: { id: 1, ...fields } }));
  return walletApi.syncWithdraw('1');
}

const malformed = '请输入有效金额，最多保留两位小数';
test.each([
  ['', ''],
  ['0.001', malformed],
  ['10.', malformed],
  ['.5', malformed],
  ['1e3', malformed],
  ['0.00', '提现金额须大于 0'],
  ['9.99', '单笔提现不能低于 ¥10'],
  [' 10 ', ''],
  ['3286.5', ''],
  ['3286.51', '提现金额不能超过可用余额'],
])('an amount of "%s" is told: "%s"', async (typed, error) => {
  expect(amountErrorOf(typed, await summaryWith())).toBe(error);
});

test('the legal name is asked for from its threshold on, and sent only then', async () => {
  const summary = await summaryWith();
  const sent = (amount: string, realName: string) => requestOf({ amount, realName }, summary);
  expect(sent('1999.99', '林沐')).toEqual({ amount: '1999.99' });
  expect(sent('2000', ' 林沐 ')).toEqual({ amount: '2000.00', realName: '林沐' });
  expect(sent('2000', '阿依古丽·买买提')).toBeDefined();
  for (const name of ['', '林', 'Lin Mu']) expect(sent('2000', name)).toBeUndefined();
  expect([nameErrorOf(''), nameErrorOf('林')]).toEqual(['', '请填写与微信实名一致的 2-16 个汉字姓名']);
});

test('nothing is sent while withdrawals are blocked, or while nobody knows what there is', async () => {
  const form = { amount: '50', realName: '' };
  expect(requestOf(form, await summaryWith({ withdrawReady: false }))).toBeUndefined();
  expect(requestOf(form, await summaryWith({ availableBalance: null }))).toBeUndefined();
});

test.each([
  [{ workflowState: 'channel_processing', transferState: 'wait_user_confirm' }, '待确认收款', ''],
  [{ workflowState: 'channel_processing', transferState: 'NEW_WORD' }, '出款处理中', ''],
  [{ workflowState: 'pending_first_review', transferState: 'WAIT_USER_CONFIRM' }, '等待初审', ''],
  [{ workflowState: 'failed_released', failureCode: 'TRANSFER_NOT_FOUND' }, '未到账，余额已退回', '微信确认未出款'],
  [{ workflowState: 'failed_released', failureCode: 'ACCOUNT_CLOSED' }, '未到账，余额已退回', '微信转账未成功'],
  [{ workflowState: 'rejected_released', failureCode: 'REVIEW_REJECTED' }, '审核未通过，余额已退回', ''],
  [
    { workflowState: 'rejected_released', failureCode: 'REVIEW_REJECTED', failureMessage: ' 资料不符 ' },
    '审核未通过，余额已退回',
    '资料不符',
  ],
  [{ workflowState: 'cancelled_released', failureCode: 'USER_CANCELLED' }, '已取消，余额已退回', ''],
  [{ workflowState: 'constructor' }, '状态待回读', ''],
  [{}, '状态待回读', ''],
])('a withdrawal with %o stands at "%s"', async (fields, label, failure) => {
  const row = await withdrawalWith(fields);
  expect([standingOf(row).label, failureLineOf(row)]).toEqual([label, failure]);
});

test('only what WeChat pays out can be asked after, and only a transfer under way waits for its receipt', async () => {
  const paying = { workflowState: 'channel_processing', transferState: 'WAIT_USER_CONFIRM' };
  const rows = await Promise.all(
    [paying, { ...paying, payoutMode: 'manual_legacy' }, { ...paying, workflowState: 'completed' }].map(async (row) => withdrawalWith(row)),
  );
  expect(rows.map(canSync)).toEqual([true, false, false]);
  expect(rows.map(waitsForReceipt)).toEqual([true, true, false]);
  expect(rows.map((row) => stepsOf(row).find(({ status }) => status === 'active')?.label)).toEqual(['微信出款', '微信出款', undefined]);
});
