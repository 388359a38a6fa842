/*
 * Gives the service's words for actions, payments, endings, reasons, roles and invitations the
 * labels that users read. Most go through one lookup that normalizes the word first and hands an
 * unknown one to a fallback chosen for each table. Actions are looked up exactly as they come, and
 * payment codes by their position in a list. The fallbacks differ on purpose of the caller: some
 * name a general case, others give an empty text.
 */
import { stateInWords } from '#web/shared/format/statusLabels.ts';
import { statusWord } from '#web/shared/format/text.ts';

/** The words of the service about an appointment, as the user reads them. Its states are in `appointmentStates.ts`. */

/** Reads a word by a table of labels, and others by the given function. */
export const labelIn =
  (labels: Readonly<Record<string, string>>, fallback: (word: string) => string) =>
  (word: string): string =>
    (Object.hasOwn(labels, statusWord(word)) && labels[statusWord(word)]) || fallback(word);

/**
 * The keys also form the type of the known actions, so removing one here breaks each typed table
 * that still names it.
 */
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

/**
 * The check for an own key keeps inherited names such as `constructor` from being taken for an
 * action.
 */
export const appointmentActionLabel = (action: string): string =>
  Object.hasOwn(appointmentActionLabels, action)
    ? appointmentActionLabels[action as AppointmentAction]
    : stateInWords(action, '查看最新状态');

/**
 * The position is the code, so the order must stay: code 3 reads "已退款".
 */
const paymentLabels = ['待支付', '已支付', '退款中', '已退款', '已取消', '部分退款'];
/**
 * An empty code is caught first, because `Number('')` is 0 and would read "待支付".
 */
export const appointmentPaymentStatusLabel = (code: string): string =>
  (code && paymentLabels[Number(code)]) || stateInWords(code, '待回读');

export const appointmentSettlementStatusLabel = labelIn(
  { unpaid: '未付款', locked: '托管中', settled: '已结算', refunding: '退款中', refunded: '已退款', cancelled: '已取消' },
  (word) => stateInWords(word, '待回读'),
);

/**
 * An unknown word becomes the general "预约终止", but an empty one stays empty, so that callers can
 * tell that no type was given.
 */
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

/**
 * The pending state is missing here because its words depend on who looks; it is added for each
 * call.
 */
const invitationLabels = { accepted: '已进群', rejected: '已拒绝', left: '已退出' };
/** An open invitation waits for the other side, whoever looks at it. */
export const invitationStatusLabel = (status: string, viewpoint: 'inviter' | 'invitee' = 'inviter'): string =>
  labelIn({ ...invitationLabels, pending: viewpoint === 'invitee' ? '待我确认' : '待对方确认' }, stateInWords)(status);

/**
 * Any status but the three named ones, unknown ones included, gets the warning tone.
 */
export const invitationStatusTone = (status: string): 'success' | 'muted' | 'warning' =>
  status === 'accepted' ? 'success' : status === 'rejected' || status === 'left' ? 'muted' : 'warning';
