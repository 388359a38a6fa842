import { textOr } from '#web/shared/format/text.ts';

/** The words of the service about an order, as the user reads them. */

const labelIn =
  (labels: Readonly<Record<string, string>>, fallback: string) =>
  (word: string): string =>
    (Object.hasOwn(labels, word) && labels[word]) || fallback;

export const serviceOrderStatusLabel = labelIn(
  { requested: '需求待报价', quoted: '已报价', awaiting_payment: '待支付', paid: '已付款', closed: '已关闭' },
  '状态待确认',
);

export const serviceDeliveryStatusLabel = labelIn({ submitted: '待买家验收', accepted_pending_settlement: '已验收，待结算' }, '状态待确认');

export const serviceExecutionStatusLabel = labelIn(
  { queued: '等待执行', running: '执行中', failed: '执行失败', result_ready: '结果已生成，待正式交付' },
  '状态待确认',
);

export const serviceRefundKindLabel = labelIn(
  { overdue: '逾期未交付退款', seller_unable: '卖家无法履约退款', dispute: '争议裁决退款' },
  '退款',
);

/** Every delivery says so, also when the service has no words of its own for it. */
export const serviceAiContentLabel = (label: string): string => label || '本交付含人工智能生成内容';

/** The first is the usual one. */
export const serviceEvidenceTypes = [
  { value: 'delivery', label: '交付相关' },
  { value: 'communication', label: '沟通记录' },
  { value: 'contract', label: '约定内容' },
  { value: 'payment', label: '付款相关' },
  { value: 'other', label: '其他' },
] as const;

/** A time of an order, in seconds, as people read it. */
export function epochSecondsText(value: unknown): string {
  const seconds = Number(textOr(value) || 0);
  return seconds > 0 && Number.isFinite(seconds) ? new Date(seconds * 1000).toLocaleString('zh-CN') : '';
}
