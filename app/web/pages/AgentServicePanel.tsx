import { PackageOpen } from 'lucide-react';
import { useState } from 'react';
import { Link } from 'react-router';
import { appointmentStateLabel } from '#web/features/capability-appointment/appointmentStates.ts';
import { serviceOrderPhaseLabel } from '#web/features/service-orders/orderStates.ts';
import { pickText, type Row, readPage, textsOf } from '#web/shared/api/answerReaders.ts';
import { idOrEmpty } from '#web/shared/api/businessId.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { StepPager } from '#web/shared/ui/StepPager.tsx';

const track = 'pages/AgentServicePanel';
const servicesPerPage = 12;

type PurchasedService = Readonly<ReturnType<typeof toPurchasedService>>;

/** An order of an agent's service, or an appointment. The service returns both as one list. */
function toPurchasedService(row: Row) {
  const id = idOrEmpty(row.id);
  const businessType = pickText(row, 'businessType');
  return {
    id,
    key: pickText(row, 'recordKey') || `${businessType || 'purchased'}:${id}`,
    isOrder: businessType === 'aiagent_service_order',
    /** Of the agent's service that the appointment came from. */
    listingId: idOrEmpty(row.listingId),
    title: pickText(row, 'title'),
    summary: pickText(row, 'summary'),
    status: pickText(row, 'orderStatus'),
    ...textsOf(row, 'refundStatus', 'disputeStatus', 'settlementStatus'),
    paymentAmount: pickText(row, 'paymentAmount') || '0',
  };
}

const readPurchased = (pageNo: number, signal: AbortSignal) =>
  httpClient
    .get('/app-api/vizid/app/aiagent/purchased/page', { params: { pageNo, pageSize: servicesPerPage, keyword: '' }, signal })
    .then(readPage(toPurchasedService));

const purchasedStatusLabel = (service: PurchasedService) =>
  service.isOrder ? serviceOrderPhaseLabel(service) : appointmentStateLabel(service.status);

/** The services that the user has bought. */
export function AgentServicePanel({ onMarket }: { readonly onMarket: () => void }) {
  const translate = useTranslate();
  const [pageNo, setPageNo] = useState(1);
  const { data, isReading, error, refresh } = useLatestRead((signal) => readPurchased(pageNo, signal), [pageNo], { fallback: '加载失败' });
  const { list = [], total = 0 } = data ?? {};
  const pageCount = Math.max(pageNo, Math.ceil(total / servicesPerPage));
  const standing = isReading ? translate('正在加载') : translate('加载失败');
  return (
    <section className="tv-stack" aria-label={translate('已选购服务')}>
      <header className="tv-panel-head">
        <h2>{translate('已选购服务')}</h2>
        <p>{data ? `${total} ${translate('项服务')}` : standing}</p>
        <RefreshButton isReading={isReading} track={`${track}.reload`} onPress={refresh} />
      </header>
      <Notice tone="error" text={error && `${translate(error)}${translate('，请点击刷新重试。')}`} />
      {isReading && <LoadingSkeleton count={3} text="正在读取服务…" />}
      {list.length > 0 && (
        <ul className="tv-grid">
          {list.map((service) => (
            <li key={service.key}>
              <PurchasedCard service={service} />
            </li>
          ))}
        </ul>
      )}
      {data && list.length === 0 && (
        <section className="tv-empty">
          <PackageOpen className="tv-icon" aria-hidden />
          <h2>{translate('还没有购买智能体服务')}</h2>
          <p>{translate('购买并付款后，服务会显示在这里。')}</p>
          <CommandButton look="is-primary" text="逛智能体市场" track={`${track}.onMarket`} onPress={onMarket} />
        </section>
      )}
      <StepPager
        track={`${track}.page`}
        pageNo={pageNo}
        pageCount={pageCount}
        busy={isReading}
        text={`${pageNo} / ${pageCount}`}
        onOpen={setPageNo}
      />
    </section>
  );
}

function PurchasedCard({ service }: { readonly service: PurchasedService }) {
  const translate = useTranslate();
  const { id, isOrder, listingId, title, summary, paymentAmount } = service;
  return (
    <article className="tv-card tv-stack">
      <header className="tv-panel-head">
        <h3 className="tv-clamp" title={title}>
          {title}
        </h3>
        <span className="tv-tag">{translate(purchasedStatusLabel(service))}</span>
      </header>
      <p className="tv-clamp">{summary}</p>
      <p className="tv-money">{`${translate('实付')} ${moneyText(paymentAmount, '—')}`}</p>
      <div className="tv-buttons is-end">
        {!isOrder && listingId && (
          <Link className="tv-button is-quiet" to={`/agents/services/${listingId}/order`} data-track={`${track}.again`}>
            {translate('再次选用（新需求）')}
          </Link>
        )}
        <Link className="tv-button" to={isOrder ? `/agents/orders/${id}` : `/appointments/${id}`} data-track={`${track}.open`}>
          {translate(isOrder ? '进入调用' : '查看原服务订单')}
        </Link>
      </div>
    </article>
  );
}
