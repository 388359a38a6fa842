import { expect, test } from 'vitest';
import { toAppointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { appointmentRefundWord, commissionRateText, refundStatusText } from './detailTexts.ts';
import { negotiationSplitText, negotiationStatusLabel, refundProposalHint } from './refundProposals.ts';

test.each([
  [{ paidAmountFen: 10_000, refundAmountFen: '2550' }, undefined, '退还需求方 ¥25.50、结算给服务者 ¥74.50'],
  [{ paidAmountFen: 10_000, refundAmount: 30 }, undefined, '退还需求方 ¥30、结算给服务者 ¥70'],
  // What the proposal does not say of the payment, the appointment does.
  [{ refundAmount: '30.00' }, 80, '退还需求方 ¥30、结算给服务者 ¥50'],
  [{ refundAmount: '30.00' }, undefined, '退款与结算金额待服务端回读'],
  [undefined, 80, '退款与结算金额待服务端回读'],
])('the proposal %j for a payment of %s reads %s', (negotiation, paymentAmount, text) => {
  const appointment = toAppointment({ negotiation, paymentAmount, referencePrice: 500 });
  expect(negotiationSplitText(appointment.negotiation, appointment)).toBe(text);
});

test.each([
  ['pending', '待对方答复', '待我方答复'],
  ['rejected', '对方不同意', '我方不同意'],
  ['accepted', '已达成', '已达成'],
])('a proposal that is %s reads %s to who made it, and %s to who answers', (status, proposer, answerer) => {
  expect([true, false].map((isMine) => negotiationStatusLabel({ status, isMine }))).toEqual([proposer, answerer]);
});

test.each([
  ['100', ' ', '不需要退款时直接验收即可，不必走协商。'],
  ['100', '0', '请填写大于 0 的金额。'],
  ['100', '100.01', '退款金额不能超过实付的 ¥100。'],
  ['100', '100', '对方同意后：退还需求方 ¥100、结算给服务者 ¥0（含平台佣金）。'],
  ['', '30', '对方同意后：退还需求方 ¥30、结算给服务者 ¥0（含平台佣金）。'],
])('of %s paid, giving back "%s" is told: %s', (paid, typed, hint) => {
  expect(refundProposalHint(paid, typed)).toBe(hint);
});

test.each([
  [{ refund: { refunded: true }, refundStatus: 'processing' }, '退款完成'],
  [{ refund: { status: 'channel-processing' } }, '支付渠道处理中'],
  [{ refundStatus: 'Queued' }, '退款申请已提交'],
  [{ refundStatus: 'paused' }, '等待读取'],
  [{ refundStatus: '银行处理中' }, '银行处理中'],
  [{}, '等待读取'],
])('the refund of %j reads %s', (row, text) => {
  expect(refundStatusText(appointmentRefundWord(toAppointment(row)))).toBe(text);
});

test('a rate is a fraction or percent', () => {
  expect([0.05, 12, undefined].map(commissionRateText)).toEqual(['5%', '12%', '待回读']);
});
