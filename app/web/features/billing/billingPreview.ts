import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BillingCommand } from './billingCommands.ts';
import type { BillingOffer } from './billingRecords.ts';

/** What the user wants, before its price is known. Whatever costs or returns something is shown before it is confirmed. */
export type BillingWish = PurchaseWish | RefundWish | CardWish | JobWish;

export interface PurchaseWish {
  readonly kind: 'purchase';
  readonly title: string;
  readonly productType: 'plan' | 'recharge' | 'card';
  readonly sku: string;
  readonly paymentMethod: PaymentMethod;
}
export type PaymentMethod = 'points' | 'wallet';

/** Points are bought with money, and pay for all else unless the user chooses otherwise. */
export const purchaseOf = (productType: PurchaseWish['productType'], sku: string, title: string): PurchaseWish => ({
  kind: 'purchase',
  title,
  productType,
  sku,
  paymentMethod: productType === 'recharge' ? 'wallet' : 'points',
});

export interface RefundWish {
  readonly kind: 'refund';
  readonly title: string;
  readonly orderId: string;
}

interface CardWish {
  readonly kind: 'card';
  readonly title: string;
}

export interface JobWish {
  readonly kind: 'job';
  readonly title: string;
  readonly instruction: string;
  readonly tier: string;
  readonly maxPoints: number;
  readonly allowPurchased: boolean;
  /** The job that stopped at its budget and goes on with this one. */
  readonly parentJobId?: string;
}

export interface BillingPreview {
  readonly wish: BillingWish;
  /** Absent when the service has not said what this wish would cost. */
  readonly offer?: BillingOffer | undefined;
}

export const confirmTexts = {
  purchase: '确认购买',
  refund: '确认退款',
  card: '确认使用卡',
  job: '确认预算并执行',
} satisfies Record<BillingWish['kind'], string>;

const previewPaths = { purchase: '/orders/preview', card: '/cards/redeem-preview', job: '/jobs/preview' };

/** What the service is asked for the price of a wish. */
export function previewRequestOf(wish: BillingWish): { readonly path: string; readonly fields: object } {
  const path = wish.kind === 'refund' ? `/orders/${pathPart(wish.orderId)}/refund-preview` : previewPaths[wish.kind];
  return { path, fields: fieldsOf(wish) };
}

/** What is sent once the user has confirmed. */
export function commandOf(wish: BillingWish, { priceVersion }: BillingOffer): BillingCommand {
  switch (wish.kind) {
    case 'purchase':
      return { name: 'buy', title: wish.title, fields: { ...fieldsOf(wish), priceVersion } };
    case 'refund':
      return { name: 'refund', of: [wish.orderId] };
    case 'card':
      return { name: 'redeemCard' };
    case 'job':
      return { name: 'runJob', fields: fieldsOf(wish) };
  }
}

const fieldsOf = ({ kind: _kind, title: _title, ...fields }: BillingWish) => fields;

/** Refunds stay open while nothing is sold. */
export function mayConfirm({ wish, offer }: BillingPreview, isSellable: boolean): boolean {
  if (!offer || offer.isRefused) return false;
  return wish.kind === 'refund' ? [offer.refundYuan, offer.refundPoints].some((amount = 0) => amount > 0) : isSellable;
}
