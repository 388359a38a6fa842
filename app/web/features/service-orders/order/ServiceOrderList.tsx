import { ChevronRight, PackageOpen } from 'lucide-react';
import { useState } from 'react';
import { Link } from 'react-router';
import { serviceOrderPhaseLabel } from '#web/features/service-orders/orderStates.ts';
import { ordersPerPage, serviceOrderApi } from '#web/features/service-orders/serviceOrderApi.ts';
import { serviceOrderCloseReasonLabel } from '#web/features/service-orders/serviceOrderLabels.ts';
import type { ServiceOrder } from '#web/features/service-orders/serviceOrderRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { StepPager } from '#web/shared/ui/StepPager.tsx';

const track = 'pages/AgentServiceOrdersPage';

interface ServiceOrderListProps {
  readonly viewerId: BusinessId;
  /** The user reads all again. */
  readonly onRefresh: () => void;
}

/** A page of the list. What waits for the user stands first on the first one, however many came after it. */
async function readOrders(pageNo: number, signal: AbortSignal) {
  const noLabels: ReadonlyMap<string, string> = new Map();
  const [{ list, total }, labels] = await Promise.all([
    serviceOrderApi.page(pageNo, signal),
    serviceOrderApi.todo(signal).then(
      (todo) => todo.labels,
      () => noLabels,
    ),
  ]);
  const ids = pageNo === 1 ? [...labels.keys()].slice(0, ordersPerPage) : [];
  // One that cannot be read now still stands on its own page.
  const find = (id: string) => list.find((order) => order.id === id) ?? serviceOrderApi.detail(id, signal).catch(() => undefined);
  const waiting = (await Promise.all(ids.map(find))).filter((order) => order !== undefined);
  return { pageNo, total, labels, list: [...waiting, ...list.filter(({ id }) => !ids.includes(id))] };
}

/** What the user has ordered of agents, and what others have ordered of theirs. */
export function ServiceOrderList({ viewerId, onRefresh }: ServiceOrderListProps) {
  const translate = useTranslate();
  const [pageNo, setPageNo] = useState(1);
  const orders = useLatestRead((signal) => readOrders(pageNo, signal), [pageNo], { fallback: '订单读取失败', keepOld: true });
  // The rows stay while the same page is read again, but not once that has failed.
  const shown = !orders.error && orders.data?.pageNo === pageNo ? orders.data : undefined;
  const { list = [] } = shown ?? {};
  const { total = 0 } = orders.data ?? {};
  function refresh() {
    orders.refresh();
    onRefresh();
  }
  useAutoRefresh(orders.refresh, () => !orders.isReading, toldByNotices);
  return (
    <section className="tv-stack" aria-label={translate('服务订单')}>
      <div className="tv-buttons is-end">
        <Link className="tv-button is-quiet is-small" to="/agents?view=mine&source=purchased" data-track={`${track}.purchased`}>
          {translate('历史已购服务')}
        </Link>
        <RefreshButton label="刷新订单" isReading={orders.isReading && !shown} track={`${track}.refreshList`} onPress={refresh} />
      </div>
      <Notice tone="error" text={translate(orders.error)} />
      {orders.isReading && !shown && <LoadingSkeleton variant="rows" text="正在读取订单…" />}
      {list.length > 0 && (
        <div className="tv-panels">
          <div className="tv-panel">
            <ul className="tv-rows" aria-label={translate('订单列表')}>
              {list.map((order) => (
                <li key={order.id}>
                  <OrderRow order={order} viewerId={viewerId} waitsFor={shown?.labels.get(order.id) ?? ''} />
                </li>
              ))}
            </ul>
          </div>
        </div>
      )}
      {shown && list.length === 0 && (
        <section className="tv-empty">
          <PackageOpen className="tv-icon" aria-hidden />
          <h2>{translate('还没有服务订单')}</h2>
          <p>{translate('选用适合的智能体服务，或等待客户提交需求。')}</p>
          <Link className="tv-button is-primary" to="/agents" data-track={`${track}.market`}>
            {translate('浏览智能体市场')}
          </Link>
        </section>
      )}
      <StepPager
        track={`${track}.page`}
        pageNo={pageNo}
        pageCount={Math.max(pageNo, Math.ceil(total / ordersPerPage))}
        busy={orders.isReading}
        text={`当前第 ${pageNo} 页`}
        onOpen={setPageNo}
      />
    </section>
  );
}

interface OrderRowProps {
  readonly order: ServiceOrder;
  readonly viewerId: BusinessId;
  /** What the order waits for the user to do; empty when nothing. */
  readonly waitsFor: string;
}

function OrderRow({ order, viewerId, waitsFor }: OrderRowProps) {
  const translate = useTranslate();
  const name = `${translate('订单')} #${order.id}`;
  const about = [
    translate(order.buyerUserId === viewerId ? '我购买的' : '我提供的'),
    order.status === 'closed' && translate(serviceOrderCloseReasonLabel(order.closeReason)),
  ];
  const unpriced = translate(order.status === 'requested' ? '待报价' : '未报价');
  return (
    <Link className="tv-row is-wrapping" to={`/agents/orders/${order.id}`} data-track={`${track}.order`}>
      <div className="tv-row-main">
        <strong>{order.title || name}</strong>
        {/* Of several orders of one service it tells which is which. */}
        {order.requirement && <p className="tv-cut">{order.requirement}</p>}
        <small>{about.filter(Boolean).join(' · ')}</small>
      </div>
      <span className="tv-row-end">
        {waitsFor && <span className="tv-tag is-warning">{waitsFor}</span>}
        <span className="tv-tag">{translate(serviceOrderPhaseLabel(order))}</span>
        <span>
          {translate('报价金额')} {order.quoteAmount ? moneyText(order.quoteAmount, '—') : unpriced}
        </span>
        <span className="tv-hidden-text">{translate('查看详情')}</span>
        <ChevronRight className="tv-icon is-small" aria-hidden />
      </span>
    </Link>
  );
}
