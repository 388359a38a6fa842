import { memo } from 'react';
import { Link } from 'react-router';
import { OfferTags } from '#web/features/market/OfferTags.tsx';
import { CapabilityMediaGallery } from '#web/live/catalog/CapabilityMediaGallery.tsx';
import type { CapabilityCatalogCard } from '#web/live/catalog/capabilityCard.ts';
import { designAssetUrl } from '#web/shared/appearance/assetUrl.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';
import './CapabilityColumns.css';

interface CapabilityColumnsProps {
  readonly items: readonly CapabilityCatalogCard[];
  readonly onOpen: (address: string) => void;
}

/** Cards of capabilities. They are not drawn again while somebody types above them. */
export const CapabilityColumns = memo(function CapabilityColumns({ items, onOpen }: CapabilityColumnsProps) {
  return (
    <div className="tv-grid capability-columns">
      {items.map((item) => (
        <CapabilityMarketCard key={item.key} item={item} onOpen={onOpen} />
      ))}
    </div>
  );
});

interface CapabilityMarketCardProps {
  readonly item: CapabilityCatalogCard;
  readonly onOpen: (address: string) => void;
}

function CapabilityMarketCard({ item, onOpen }: CapabilityMarketCardProps) {
  const translate = useTranslate();
  const { title, owner, avatar, delivered, rating, nature } = item;
  const page = `/capabilities/${encodeURIComponent(item.key)}`;
  const isOwn = useCurrentUserId() === item.publisherUserId;
  const lacksPrice = item.amount === null;
  const reason = translate('服务方案完善后可预约');
  return (
    <article className="tv-card tv-offer">
      <button
        type="button"
        className="tv-card-cover"
        aria-label={translate('查看能力详情：') + title}
        data-track="MarketPages.onOpen.4"
        onClick={() => onOpen(page)}
      />
      <header>
        <h2 className="tv-clamp">{title}</h2>
        <span className="tv-money">{item.priceText}</span>
      </header>
      <Facts
        items={[
          { label: '交付', value: delivered === null ? '—' : `${delivered} 次` },
          { label: '评分', value: rating === null ? translate('暂无') : rating.toFixed(1), tone: rating === null ? undefined : 'plain' },
          { label: '类型', value: translate(nature) },
        ]}
      />
      <p className="tv-clamp">{item.description}</p>
      <div className="market-offer-media">
        <CapabilityMediaGallery media={item.media} limit={9} />
      </div>
      <footer>
        <span className="tv-person">
          <UserAvatar src={avatar && designAssetUrl(avatar)} name={owner} className="is-small" />
          <span className="tv-cut">{owner}</span>
        </span>
        {lacksPrice && <span className="market-offer-warning">{reason}</span>}
        <OfferTags tags={item.tags} />
      </footer>
      <div className="tv-buttons">
        <Link className="tv-button is-link" to={page} aria-label={`${translate('查看详情')}：${title}`} data-track="MarketPages.Link">
          {translate('查看详情')}
        </Link>
        {isOwn ? (
          <Link className="tv-button" to="/capabilities?view=mine" data-track="MarketPages.Link">
            {translate('管理')}
          </Link>
        ) : (
          <button
            type="button"
            className="tv-button is-primary"
            aria-label={`${translate('预约')}：${title}`}
            disabled={lacksPrice || !item.available}
            title={lacksPrice ? reason : undefined}
            data-track="MarketPages.onBook"
            onClick={() => onOpen(`${page}/appointment`)}
          >
            {translate('预约')}
          </button>
        )}
      </div>
    </article>
  );
}
