/** The views of the page, in the order of their tabs. */
export const billingViews = {
  overview: '用量概览',
  plans: '套餐与充值',
  jobs: 'AI任务',
  cards: '重置卡',
  orders: '订单与退款',
  team: '团队',
} as const;

export type BillingView = keyof typeof billingViews;

export const billingViewOf = (asked: string | null): BillingView =>
  Object.hasOwn(billingViews, asked ?? '') ? (asked as BillingView) : 'overview';
