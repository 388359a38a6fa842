import { Bot, Clock } from 'lucide-react';
import { memo } from 'react';
import { useNavigate } from 'react-router';
import { OfferTags } from '#web/features/market/OfferTags.tsx';
import type { AgentServiceCatalogCard } from '#web/live/catalog/agentServiceCard.ts';
import { CapabilityMediaGallery } from '#web/live/catalog/CapabilityMediaGallery.tsx';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import './AgentServiceCard.css';

interface AgentServiceCardProps {
  readonly item: AgentServiceCatalogCard;
  /** The user's own service is not theirs to order. */
  readonly isOwn?: boolean;
}

/** What an agent does for others. It is not drawn again while somebody types above it. */
export const AgentServiceCard = memo(function AgentServiceCard({ item, isOwn }: AgentServiceCardProps) {
  const translate = useTranslate();
  const navigate = useNavigate();
  const { delivered, average } = item;
  const action = translate(isOwn ? '查看我的服务' : '租用');
  return (
    <article className="tv-card tv-offer agent-offer">
      <header>
        <Bot className="tv-icon" aria-hidden />
        <h2 className="tv-clamp">{item.title}</h2>
        <span className="tv-money">
          {moneyText(item.amount, '待定')}
          <small> 起</small>
        </span>
      </header>
      <Facts
        items={[
          { label: '内容类型', value: item.content },
          { label: '任务类型', value: item.task },
          { label: '使用模型', value: item.model },
          { label: '推理强度', value: item.effort },
          { label: '已交付', value: delivered === null ? '—' : String(delivered) },
          { label: '均价', value: average === null ? '—' : moneyText(average, '待定') },
        ]}
      />
      <p className="tv-clamp">{item.description}</p>
      <DeliverySamples item={item} />
      <footer>
        <span className={`tv-status ${item.online ? 'is-success' : ''}`}>{item.status}</span>
        <span>{`${translate('执行智能体：')}${item.agent}`}</span>
        <ResponseTime item={item} />
        <OfferTags tags={item.tags} />
      </footer>
      <button
        type="button"
        className={`tv-button ${isOwn ? '' : 'is-primary'}`}
        aria-label={`${action}：${item.title}`}
        data-track="MarketPages.rent"
        onClick={() => navigate(`/agents/services/${encodeURIComponent(item.key)}`)}
      >
        {action}
      </button>
    </article>
  );
});

function ResponseTime({ item: { slowResponse, quoteSlaHours } }: { readonly item: AgentServiceCatalogCard }) {
  const translate = useTranslate();
  return (
    <>
      {slowResponse && <span className="tv-tag is-warning">{translate('响应较慢')}</span>}
      {quoteSlaHours !== null && (
        <span className="agent-offer-hours" title={translate('卖家未在约定时间内报价，询价将自动关闭')}>
          <Clock className="tv-icon is-small" aria-hidden />
          {`${quoteSlaHours} 小时内报价 · 超时自动关闭`}
        </span>
      )}
    </>
  );
}

function DeliverySamples({ item: { media } }: { readonly item: AgentServiceCatalogCard }) {
  const translate = useTranslate();
  if (media.length === 0) return null;
  return (
    <section className="market-offer-media" aria-label={translate('交付样本')}>
      <h3>{translate('交付样本')}</h3>
      <CapabilityMediaGallery media={media} limit={9} />
    </section>
  );
}
