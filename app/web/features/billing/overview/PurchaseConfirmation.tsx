import { code } from '#web/features/billing/billingParts.tsx';
import type { PaymentMethod, PurchaseWish } from '#web/features/billing/billingPreview.ts';
import type { BillingOffer } from '#web/features/billing/billingRecords.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { moneyText, pointsText, textOr } from '#web/shared/format/text.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { SelectField } from '#web/shared/ui/SelectField.tsx';

interface PurchaseConfirmationProps {
  readonly wish: PurchaseWish;
  readonly offer: Partial<BillingOffer>;
  readonly isLocked: boolean;
  readonly onChange: (wish: PurchaseWish) => Promise<void>;
}

const byWallet = ['wallet', '现金钱包'] as const;

const productNotes = {
  plan: '本次为30天套餐；已存在有效套餐时按下期规则安排，不提前重发。',
  recharge: '充值按原付款记录保留来源，不赠送现金型积分。',
  card: '本卡不增加月/周余额，仅符合使用条件时可提前恢复本窗容量。',
} satisfies Record<PurchaseWish['productType'], string>;

export function PurchaseConfirmation({ wish, offer, isLocked, onChange }: PurchaseConfirmationProps) {
  const points = { label: '购买积分抵扣', value: `${pointsText(offer.pointsCost)} 点` };
  return (
    <>
      <Facts
        look="is-rows tv-well"
        items={[
          { label: '本次金额', value: moneyText(offer.amountYuan, '—') },
          // The wallet pays without them, though the service names what they would pay.
          ...(wish.paymentMethod === 'points' ? [points] : []),
          { label: '价格版本', value: textOr(offer.priceVersion, '—') },
        ]}
      />
      <SelectField
        title="付款来源"
        disabled={isLocked}
        value={wish.paymentMethod}
        options={wish.productType === 'recharge' ? [byWallet] : [['points', '购买积分全额抵扣'], byWallet]}
        track={`${code}.select.3`}
        onChange={(method) => onChange({ ...wish, paymentMethod: method as PaymentMethod })}
      />
      <p className="tv-hint">{productNotes[wish.productType]}</p>
    </>
  );
}

export const CardConfirmation = ({ offer }: { readonly offer: Partial<BillingOffer> }) => (
  <>
    <Facts
      look="is-rows tv-well"
      items={[
        { label: '本窗增加容量', value: `${pointsText(offer.bonusPoints)} 点` },
        { label: '本次容量失效', value: timeText(offer.expiresAt ?? '') },
      ]}
    />
    <p className="tv-hint">不补月积分、不补周额度、不另起5小时；成功生效后，后续任务失败不再次返还整卡。</p>
  </>
);
