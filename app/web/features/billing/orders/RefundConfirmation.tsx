import { billingLabel } from '#web/features/billing/billingLabels.ts';
import type { BillingOffer, BillingOrder } from '#web/features/billing/billingRecords.ts';
import { moneyText, pointsText } from '#web/shared/format/text.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';

interface RefundConfirmationProps {
  readonly order: BillingOrder | undefined;
  readonly offer: Partial<BillingOffer>;
}

export function RefundConfirmation({ order, offer }: RefundConfirmationProps) {
  const points = { label: '恢复购买积分', value: pointsText(offer.refundPoints) };
  return (
    <>
      <Facts
        look="is-rows tv-well"
        items={[
          { label: '退款人民币口径', value: moneyText(offer.refundYuan, '—') },
          { label: '原支付来源', value: billingLabel(order?.paymentMethod ?? '') },
          ...(order?.paymentMethod === 'points' ? [points] : []),
        ]}
      />
      <p className="tv-hint">按原支付来源退款。退订会结束剩余套餐权益，并撤销未生效续期及未用赠卡；未履约等情形另行审核。</p>
    </>
  );
}
