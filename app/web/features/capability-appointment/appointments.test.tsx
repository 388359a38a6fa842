import { act, render, renderHook, screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { appointmentDeadlineText, toDeadline, useAppointmentCountdown } from './appointmentDeadline.ts';
import { appointmentActionLabel, invitationStatusLabel } from './appointmentLabels.ts';
import { appointmentFundText, appointmentProgressSteps, currentActionText, nextResponsibilityText } from './appointmentProgress.ts';
import { toAppointment } from './appointmentRecords.ts';
import { appointmentStateLabel } from './appointmentStates.ts';
import { ServiceTermsPanel } from './CapabilityAppointmentUi.tsx';
import { deliveryDaysText, parseTermList, revisionLimitText, termsFromPackage, termsFromSnapshot } from './serviceTerms.ts';

test.each([
  [
    ['Pay', 'open-dispute'],
    ['pay', 'open_dispute'],
  ],
  ['["Pay","open-dispute"]', ['pay', 'open_dispute']],
  ['pay, open-dispute', ['pay', 'open_dispute']],
  ['7', ['7']],
  ['{"pay":true}', []],
  [undefined, []],
])('the allowed actions %j are %j', (allowedActions, words) => {
  expect([...toAppointment({ allowedActions }).allowed]).toEqual(words);
});

test.each([
  ['1. 首页\n2、详情页；- 关于页;3 个页面\r\n1.5 小时讲解', ['首页', '详情页', '关于页', '3 个页面', '1.5 小时讲解']],
  ['{"items":["原文件",{"title":"说明"},{"label":"","title":"空的"}]}', ['原文件', '说明']],
  [{ first: ['甲'], second: '乙；丙' }, ['甲', '乙', '丙']],
  [['1. 甲', ['乙'], true], ['1. 甲']],
  [3, ['3']],
  [true, []],
  [null, []],
])('the terms %j read %j', (value, items) => {
  expect(parseTermList(value)).toEqual(items);
});

test.each([
  [{}, '未约定，默认 7 天', '1 次'],
  [{ deliveryDays: '3', revisionCount: 0 }, '3 天', '不含免费修改'],
  [{ deliveryDays: -1, revisionCount: 50 }, '未约定，默认 7 天', '20 次'],
])('a package with %j takes %s and %s', (row, days, revisions) => {
  const terms = termsFromPackage(row, '');
  expect([deliveryDaysText(terms), revisionLimitText(terms)]).toEqual([days, revisions]);
});

test('terms come from what was written down with the booking, else from a price alone', () => {
  expect(termsFromPackage(undefined, '')).toBeUndefined();
  expect(termsFromPackage(undefined, '80')).toMatchObject({ price: '80', isDefined: false, revisionLimit: 1 });
  const terms = termsFromSnapshot({ deliverables: '文案', revisionLimit: 2, revisionUsed: 1 });
  expect([deliveryDaysText(terms), revisionLimitText(terms, true), terms?.isDefined]).toEqual(['7 天', '2 次（已用 1 次）', false]);
  render(<ServiceTermsPanel terms={termsFromSnapshot({})} eyebrow="本单约定" title="条款" />);
  screen.getByText('本单没有约定交付物与验收标准，验收以双方在预约群内的沟通记录为准。');
});

test('states are read in any case, actions only as they are written', () => {
  expect(toAppointment({ workflowState: 'Delivered ', status: 'confirmed' }).state).toBe('delivered');
  expect(['CONFIRMED', '', 'on_hold', 'constructor', '平台核对中'].map(appointmentStateLabel)).toEqual([
    ...['履约中', '状态待回读', '状态待回读', '状态待回读', '平台核对中'],
  ]);
  expect(['pay', 'PAY'].map(appointmentActionLabel)).toEqual(['微信扫码支付', '查看最新状态']);
  expect([invitationStatusLabel('pending'), invitationStatusLabel('pending', 'invitee')]).toEqual(['待对方确认', '待我确认']);
});

test.each([
  [{ paymentStatus: 1, settlementStatus: 'Settled' }, '¥1,800 已结算'],
  [{ paymentStatus: 3, settlementStatus: 'locked' }, '¥1,800 已退款'],
  [{ paymentStatus: 5, settlementStatus: 'settled' }, '¥1,800 部分退款 · 余额已结算'],
  [{}, '¥1,800 · 资金状态待回读'],
])('the money of %j reads %s', (row, text) => {
  expect(appointmentFundText(toAppointment(row), '1800')).toBe(text);
});

test.each([
  [{ status: 'pending_payment' }, 'payment', '需求方完成微信扫码支付'],
  [{ status: 'on_hold' }, undefined, '等待服务端更新责任人'],
  [{ status: 'reschedule_proposed', rescheduleFromStatus: 'Confirmed' }, 'delivery', '需求方确认新的预约时间'],
  [{ status: 'reschedule_proposed', rescheduleFromStatus: 'awaiting_provider' }, 'confirmation', '需求方确认新的预约时间'],
  [{ status: 'delivered', rescheduleFromStatus: 'confirmed' }, 'acceptance', '需求方验收或提出补充要求'],
  [{ status: 'confirmed', negotiation: { status: 'Pending', proposedByMe: true } }, 'delivery', '等待对方答复协商退款方案'],
  [{ status: 'completed' }, undefined, '需求方评价'],
  [{ status: 'delivered', allowedActions: ['view_dispute'], disputeState: 'evidence_collecting' }, 'acceptance', '平台裁决预约争议'],
  [{ status: 'delivered', allowedActions: ['view_dispute'], disputeState: 'finance_processing' }, 'acceptance', '平台按裁决退款和结算'],
  [{ status: 'delivered', allowedActions: ['view_dispute'], disputeState: 'withdrawn' }, 'acceptance', '需求方验收或提出补充要求'],
  [{ status: 'confirmed', deadline: { at: '2026-01-01 10:00:00', overdue: true } }, 'delivery', '服务者提交交付，已超期'],
])('%j stands at %s, and next is: %s', (row, step, text) => {
  const appointment = toAppointment(row);
  expect(appointmentProgressSteps(appointment).find(({ status }) => status === 'active')?.key).toBe(step);
  expect(nextResponsibilityText(appointment)).toBe(text);
});

test.each([
  [{ status: 'awaiting_provider', allowedActions: ['cancel'] }, '服务者确认预约'],
  [
    {
      status: 'delivered',
      allowedActions: ['extend_accept', 'withdraw_refund_proposal'],
      negotiation: { status: 'pending', proposedByMe: true },
    },
    '等待对方答复协商退款方案',
  ],
  // The way out that the service names first is not what is waited for.
  [{ status: 'delivered', allowedActions: ['open_dispute', 'accept'] }, '验收并结算'],
  [{ status: 'delivered', allowedActions: ['extend_accept', 'accept_refund_proposal'] }, '同意退款方案'],
  [{ status: 'confirmed', allowedActions: ['propose_refund', 'overdue_cancel'] }, '超期取消并退款'],
  [{ status: 'delivered', allowedActions: ['view_dispute'] }, '查看争议进度'],
  [{ status: 'paused', allowedActions: ['cancel'] }, '取消预约'],
  [{ status: 'delivered', nextAction: '平台核对' }, '平台核对'],
  [{ status: 'delivered' }, '查看最新状态'],
])('the current action of %j is "%s"', (row, text) => {
  expect(currentActionText(toAppointment(row))).toBe(text);
});

test.each([
  ['overdue_cancel', '需求方超期取消'],
  ['', '预约终止'],
  ['somehow', '预约终止'],
])('a refund after %j names its reason', (terminationType, label) => {
  expect(appointmentProgressSteps({ state: 'refunded', terminationType })[1]).toMatchObject({ label, status: 'terminated' });
});

test.each([
  [90_001, '待交付 · 剩余 1 天 1 小时'],
  [86_400, '待交付 · 剩余 1 天'],
  [3660, '待交付 · 剩余 1 小时 01 分'],
  [61, '待交付 · 剩余 1 分 01 秒'],
  [59, '待交付 · 剩余 59 秒'],
  [0, '待交付 · 已超期'],
])('%i seconds left read %s', (remainingSeconds, text) => {
  expect(appointmentDeadlineText(toDeadline({ kind: 'Delivery', at: '2026-12-31 18:00', remainingSeconds }))).toBe(text);
});

test('a countdown goes on when its record is drawn anew, and ends overdue', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const read = () => toDeadline({ kind: 'delivery', at: '2026-12-31 18:00', remainingSeconds: 3, overdue: false });
  const { result, rerender } = renderHook(useAppointmentCountdown, { initialProps: read() });
  for (let second = 0; second < 2; second += 1) {
    act(() => void vi.advanceTimersByTime(900));
    rerender(read());
  }
  expect(result.current).toBe(2);
  act(() => void vi.advanceTimersByTime(1200));
  expect(result.current).toBe(0);
});
