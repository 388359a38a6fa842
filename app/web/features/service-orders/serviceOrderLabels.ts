import { serviceNow } from '#web/shared/api/serviceClock.ts';
import { timeLeft, timeText } from '#web/shared/format/serviceTime.ts';
import { stateInWords } from '#web/shared/format/statusLabels.ts';

/** The words of the service about an order, as the user reads them. Its states are in `orderStates.ts`. */

const labelIn =
  (labels: Readonly<Record<string, string>>, fallback: string) =>
  (word: string): string =>
    (Object.hasOwn(labels, word) && labels[word]) || stateInWords(word, fallback);

export const serviceOrderCloseReasonLabel = labelIn(
  {
    declined: '卖家已婉拒',
    withdrawn: '买家已撤回',
    quote_timeout: '卖家未在报价时限内报价，已自动关闭',
    quote_expired: '报价已过有效期，已自动关闭',
    payment_timeout: '确认报价后超时未付款，已自动关闭',
    platform_suspended: '平台已停用该服务',
  },
  '订单已关闭',
);

/** Whether an order can be paid, and why not. */
export const checkoutReadinessLabel = labelIn(
  {
    ready: '可以付款',
    order_not_payable: '订单当前不能付款',
    buyer_only: '只有买家可以付款',
    checkout_not_released: '微信支付暂未开放',
    merchant_config_incomplete: '平台微信商户配置未完成',
    buyer_openid_missing: '账号还没有绑定微信',
    payment_intent_missing: '正在准备支付单',
    payment_already_verified: '付款已确认',
    payment_binding_invalid: '支付单状态异常，请联系客服',
    payment_amount_mismatch: '支付金额与报价不一致，请联系客服',
    checkout_identity_changed: '付款方式或账号已变化，请刷新订单',
    checkout_expired: '收银参数已过期，请刷新后重试',
    payment_sdk_unavailable: '微信支付服务暂不可用',
  },
  '暂时不能付款',
);

export const serviceDeliveryStatusLabel = labelIn({ submitted: '待买家验收', accepted_pending_settlement: '已验收，待结算' }, '状态待确认');

export const serviceCaseKindLabels = { refund: '退款申请', dispute: '争议申请' };

export const serviceRefundKindLabel = labelIn(
  { overdue: '逾期未交付退款', seller_unable: '卖家无法履约退款', dispute: '争议裁决退款' },
  '退款',
);

/** Every delivery says so, also when the service has no words of its own for it. */
export const serviceAiContentLabel = (label: string): string => label || '本交付含人工智能生成内容';

/** The first is the usual one. */
export const serviceEvidenceTypes = [
  ['delivery', '交付相关'],
  ['communication', '沟通记录'],
  ['contract', '约定内容'],
  ['payment', '付款相关'],
  ['other', '其他'],
] as const;

/** A time of an order, in seconds, as people read it. */
export function epochSecondsText(value: unknown): string {
  return Number(value) > 0 ? timeText(value) : '';
}

/** How long there still is until such a time. */
export const leftUntil = (seconds: number | undefined) => (seconds ? timeLeft(seconds * 1000 - serviceNow()) : undefined);
