import { billingLabel } from '#web/features/billing/billingLabels.ts';
import type { JobWish } from '#web/features/billing/billingPreview.ts';
import type { BillingOffer } from '#web/features/billing/billingRecords.ts';
import { pointsText } from '#web/shared/format/text.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';

export const JobConfirmation = ({ wish, offer }: { readonly wish: JobWish; readonly offer: Partial<BillingOffer> }) => (
  <>
    <p className="tv-lines">{wish.instruction}</p>
    <Facts
      look="is-rows tv-well"
      items={[
        { label: '计费档位', value: billingLabel(wish.tier) },
        { label: '最高扣点', value: pointsText(offer.maxPoints ?? wish.maxPoints) },
        { label: '套餐预占', value: pointsText(offer.packagePoints) },
        { label: '购买积分预占', value: pointsText(offer.purchasedPoints) },
      ]}
    />
    <p className="tv-hint">
      这是本次任务的明确授权，购买积分最高使用量如上，不以账户自动续用限额替代本次确认。以实际可核对用量结算，未用预占释放，不超本次预算；仍受成员权限和消费限制。
    </p>
  </>
);
