import { useEffect, useState } from 'react';
import { PanelAction } from '#web/features/service-orders/OrderPanel.tsx';
import { epochSecondsText } from '#web/features/service-orders/serviceOrderLabels.ts';
import type { ServiceOrder } from '#web/features/service-orders/serviceOrderRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { serviceNow } from '#web/shared/api/serviceClock.ts';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { NextAction } from '#web/shared/ui/RecordPage.tsx';
import { OrderFault } from './OrderFault.tsx';
import { isQuoteOpen, mayDo, type OrderController } from './orderController.ts';

interface OrderQuotesProps {
  readonly controller: OrderController;
  readonly order: ServiceOrder;
  readonly viewerId: BusinessId;
}

const track = 'pages/AgentServiceOrdersPage';

/** What the seller has asked for, the newest first, and what the buyer can answer. */
export function OrderQuotes({ controller, order, viewerId }: OrderQuotesProps) {
  const translate = useTranslate();
  const mayWithdraw = mayDo('withdraw', order, viewerId);
  if (order.quotes.length === 0 && !mayWithdraw) return null;
  return (
    <section className="tv-panel" aria-label={translate('报价记录')}>
      {order.quotes.length > 0 && (
        <header className="tv-panel-head">
          <h2>{translate('报价记录')}</h2>
        </header>
      )}
      {order.quotes.length > 0 && (
        <ol className="tv-rows">
          {order.quotes.map((quote, place) => (
            <li key={quote.quoteVersion} className="tv-row">
              <div className="tv-row-main">
                <strong>{`${translate(place === 0 ? '最新报价' : '历史报价')} · 第 ${quote.quoteVersion} 版 · ${moneyText(quote.amount, '—')}`}</strong>
                <small>
                  {`有效至 ${epochSecondsText(quote.validUntil)} · ${quote.deliveryDays}天交付 · 包含${quote.includedRevisions}次修订`}
                </small>
                <p className="tv-lines">{quote.acceptanceCriteria}</p>
              </div>
            </li>
          ))}
        </ol>
      )}
      {mayWithdraw && <BuyerAnswer controller={controller} order={order} viewerId={viewerId} />}
    </section>
  );
}

function BuyerAnswer({ controller, order, viewerId }: OrderQuotesProps) {
  const { busy, error } = useController(controller);
  const isBusy = busy !== undefined;
  const isOpen = useQuoteClock(order);
  const mayConfirm = mayDo('confirm', order, viewerId);
  const hint = isOpen ? '确认后将固定需求、报价及服务版本；本次确认不会扣款。' : '报价已过期，请卖家重新报价。';
  return (
    <>
      <OrderFault isFollowed text={error} />
      <div className="tv-buttons is-end">
        <CommandButton text="撤回委托" disabled={isBusy} track={`${track}.withdraw`} onPress={() => controller.perform('withdraw')} />
      </div>
      {mayConfirm && (
        <NextAction hint={hint}>
          <PanelAction controller={controller} name="confirm" text="确认报价" look="is-primary" track={track} />
        </NextAction>
      )}
    </>
  );
}

/** Whether the newest quote still holds, to the second. */
function useQuoteClock(order: ServiceOrder): boolean {
  const [now, setNow] = useState(serviceNow);
  const isOpen = order.status === 'quoted' && isQuoteOpen(order, now);
  useEffect(() => (isOpen ? pollWhileVisible({ everyMs: 1_000, tick: () => setNow(serviceNow()) }) : undefined), [isOpen]);
  return isOpen;
}
