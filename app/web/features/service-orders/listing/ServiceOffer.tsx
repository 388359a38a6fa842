import { Link } from 'react-router';
import type { ServiceListing } from '#web/features/agents/serviceListing.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';

const track = 'pages/AgentServiceDetailPage';

/** What its price means, and how the service went for others. */
export function ServiceOffer({ listing }: { readonly listing: ServiceListing }) {
  const translate = useTranslate();
  const { completedServiceCount: count, historicalAveragePrice: average, quoteSlaHours } = listing;
  return (
    <aside className="tv-panels tv-side" aria-label={translate('服务报价与委托')}>
      <Panel title="服务报价" aside={listing.isSlow && <span className="tv-tag is-warning">{translate('响应较慢')}</span>}>
        <p className="tv-hint">{translate('起价仅供参考，具体费用与交付范围由双方确认。')}</p>
        {quoteSlaHours > 0 && <p className="tv-hint">{`所属人需在 ${quoteSlaHours} 小时内报价，逾期自动关闭询价。`}</p>}
        <p className="tv-hint">{translate('可提交需求，由卖家报价后确认。支付和商业执行暂未开放，确认报价不会扣款。')}</p>
        <div className="tv-buttons is-end">
          <Link className="tv-button is-quiet" to="/agents/orders" data-track={`${track}.orders`}>
            {translate('查看我的服务订单')}
          </Link>
        </div>
      </Panel>
      <section className="tv-panel">
        <Facts
          look="is-rows"
          items={[
            { label: '已完成服务', value: count === undefined ? translate('暂无数据') : `${count} 次` },
            { label: '历史平均价', value: average ? moneyText(average, '—') : translate('暂无成交') },
          ]}
        />
        <p className="tv-hint">{translate('统计已结算且未退款的真实服务订单，不含模拟订单。')}</p>
      </section>
    </aside>
  );
}
