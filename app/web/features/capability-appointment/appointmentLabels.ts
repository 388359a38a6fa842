import { statusWord, textOr } from '#web/shared/format/text.ts';

/** The words of the service about an appointment, as the user reads them. A word that is not in a table is shown as it is. */

const states: Readonly<Record<string, { readonly label: string; readonly isFinal?: true; readonly hasRoom?: true }>> = {
  pending_payment: { label: '待付款' },
  awaiting_provider: { label: '待服务者确认' },
  pending: { label: '待服务者确认' },
  confirmed: { label: '履约中', hasRoom: true },
  reschedule_proposed: { label: '待确认改期', hasRoom: true },
  delivered: { label: '待验收', hasRoom: true },
  supplement_requested: { label: '待补充交付', hasRoom: true },
  completed: { label: '已完成', isFinal: true },
  refund_pending: { label: '退款处理中' },
  refunded: { label: '已退款', isFinal: true },
  cancelled: { label: '已取消', isFinal: true },
  partial_refund_pending: { label: '协商部分退款处理中' },
  partially_refunded: { label: '已部分退款', isFinal: true },
};
const stateOf = (state: string) => (Object.hasOwn(states, statusWord(state)) ? states[statusWord(state)] : undefined);

export const appointmentStateLabel = (state: string): string => stateOf(state)?.label ?? textOr(state, '状态待回读');
/** Nothing moves any more, and the group chat can only be read. */
export const isTerminalAppointmentState = (state: string): boolean => stateOf(state)?.isFinal === true;
/** The group chat is open, and members may be invited. */
export const isRoomActiveState = (state: string): boolean => stateOf(state)?.hasRoom === true;

/** Reads a word by a table of labels, and others by the given function. */
export const labelIn =
  (labels: Readonly<Record<string, string>>, fallback: (word: string) => string) =>
  (word: string): string =>
    (Object.hasOwn(labels, statusWord(word)) && labels[statusWord(word)]) || fallback(word);

export const appointmentActionLabels = {
  cancel: '取消预约',
  pay: '微信扫码支付',
  confirm: '确认接单',
  reject: '拒绝预约',
  propose_reschedule: '发起改期',
  accept_reschedule: '接受改期',
  reject_reschedule: '拒绝改期',
  withdraw_reschedule: '撤回改期申请',
  deliver: '提交交付',
  request_supplement: '要求补充交付',
  accept: '验收并结算',
  review: '提交评价',
  view_settlement: '查看结算凭证',
  view_refund: '查看退款进度',
  open_dispute: '发起预约争议',
  view_dispute: '查看争议进度',
  overdue_cancel: '超期取消并退款',
  terminate: '终止并退款',
  extend_accept: '延长验收期',
  propose_refund: '协商退款',
  accept_refund_proposal: '同意退款方案',
  reject_refund_proposal: '不同意退款方案',
  withdraw_refund_proposal: '撤回退款提议',
};
export type AppointmentAction = keyof typeof appointmentActionLabels;

export const appointmentActionLabel = (action: string): string =>
  Object.hasOwn(appointmentActionLabels, action) ? appointmentActionLabels[action as AppointmentAction] : action;

const paymentLabels = ['待支付', '已支付', '退款中', '已退款', '已取消', '部分退款'];
export const appointmentPaymentStatusLabel = (code: string): string => (code && paymentLabels[Number(code)]) || textOr(code, '待回读');

export const appointmentSettlementStatusLabel = labelIn(
  { unpaid: '未付款', locked: '托管中', settled: '已结算', refunding: '退款中', refunded: '已退款', cancelled: '已取消' },
  (word) => textOr(word, '待回读'),
);

export const terminationTypeLabel = labelIn(
  {
    requester_cancel: '需求方取消',
    provider_reject: '服务者拒单',
    payment_timeout: '超时未付款自动取消',
    provider_timeout: '服务者超时未接单',
    overdue_cancel: '需求方超期取消',
    provider_terminate: '服务者主动终止',
    negotiated_refund: '协商退款',
  },
  (word) => word && '预约终止',
);

export const reasonCodeLabel = labelIn(
  {
    time_conflict: '时间无法安排',
    scope_mismatch: '需求与服务范围不匹配',
    capacity: '当前服务能力不足',
    other: '其他原因',
    provider_unavailable: '服务者无法承接',
    provider_terminate: '服务者无法继续履约',
  },
  () => '',
);

export const viewerRoleLabel = labelIn({ requester: '需求方', provider: '服务者' }, () => '参与方');

const invitationLabels = { accepted: '已进群', rejected: '已拒绝', left: '已退出' };
/** An open invitation waits for the other side, whoever looks at it. */
export const invitationStatusLabel = (status: string, viewpoint: 'inviter' | 'invitee' = 'inviter'): string =>
  labelIn({ ...invitationLabels, pending: viewpoint === 'invitee' ? '待我确认' : '待对方确认' }, (word) => textOr(word, '状态待回读'))(
    status,
  );

export const invitationStatusTone = (status: string): 'success' | 'muted' | 'warning' =>
  status === 'accepted' ? 'success' : status === 'rejected' || status === 'left' ? 'muted' : 'warning';
