import type { BillingCatalog, BillingOrder } from '#web/features/billing/billingRecords.ts';
import { moneyText } from '#web/shared/format/text.ts';

/** What was bought. A plan that is no longer sold goes by its code. */
export function orderProductTitle({ productType, sku, amountYuan }: BillingOrder, { plans }: BillingCatalog): string {
  if (productType === 'plan') return `${plans.find(({ code }) => code === sku)?.name || sku}套餐`;
  return productType === 'recharge' ? `充值 ${moneyText(amountYuan, '—')}` : '5小时重置卡';
}

const unpaidOrOver = ['refunded', 'cancelled', 'pending_payment', 'awaiting_payment', 'failed'];
export const isRefundable = ({ status }: BillingOrder): boolean => !unpaidOrOver.includes(status);
