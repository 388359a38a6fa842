import { OrderPanel } from '#web/features/service-orders/OrderPanel.tsx';
import type { OrderRecord } from '#web/features/service-orders/orderRecord.ts';
import { failureText } from '#web/shared/commands/failure.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import type { SettlementView } from './settlementReceipt.ts';

/** What the seller has got. Nothing is shown of a record whose sums do not add up. */
export const ServiceOrderSettlementPanel = ({ record }: { readonly record: OrderRecord }) => (
  <OrderPanel name="结算记录" desk={record} isWhole readingText="正在读取结算记录…">
    {({ order, settlement }) =>
      settlement.status === 'fulfilled' ? (
        <Settlement view={settlement.value} isDecided={order.settlementStatus === 'dispute_settled'} />
      ) : (
        <Notice tone="error" text={`结算状态待确认：${failureText(settlement.reason, '结算记录读取失败')}`} />
      )
    }
  </OrderPanel>
);

interface SettlementProps {
  readonly view: SettlementView;
  /** By the platform, after a dispute: then nobody has accepted anything. */
  readonly isDecided: boolean;
}

function Settlement({ view: { receipt, isAvailable }, isDecided }: SettlementProps) {
  return (
    <>
      {receipt ? (
        <>
          <h3>已结算至卖家钱包</h3>
          <Facts
            look="is-rows"
            items={[
              { label: '订单金额', value: moneyText(receipt.gross) },
              { label: '冻结佣金费率', value: receipt.rate },
              { label: '平台佣金', value: moneyText(receipt.commission) },
              { label: '卖家钱包入账', value: moneyText(receipt.seller), tone: 'primary' },
            ]}
          />
          <p className="tv-hint">本次为钱包结算，未转账到外部账户。</p>
        </>
      ) : (
        <p className="tv-muted">{isDecided ? '已按裁决结算' : '尚无结算记录。'}</p>
      )}
      {!isAvailable && <p className="tv-hint">新结算暂未开放，历史记录仍可查看。</p>}
    </>
  );
}
