import { ChevronDown, FileText } from 'lucide-react';
import { useState } from 'react';
import { designAssetUrl } from '#web/shared/appearance/assetUrl.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CapabilityMediaViewer } from './CapabilityMediaViewer.tsx';
import type { CatalogMediaItem } from './mediaItems.ts';
import './CapabilityMediaGallery.css';

interface CapabilityMediaGalleryProps {
  readonly media: readonly CatalogMediaItem[];
  /** How many tiles to show. The viewer has all pictures and videos. */
  readonly limit?: number;
}

export function CapabilityMediaGallery({ media, limit = Number.POSITIVE_INFINITY }: CapabilityMediaGalleryProps) {
  const translate = useTranslate();
  const [selected, setSelected] = useState<number | null>(null);
  if (media.length === 0) return null;

  const visuals = media.filter((item) => item.kind !== 'document');
  const documents = media.filter((item) => item.kind === 'document');
  return (
    // biome-ignore lint/a11y: it only keeps the clicks from the card around it.
    <div className="media-gallery" data-track="features/catalog/CapabilityMediaGallery.div" onClick={(event) => event.stopPropagation()}>
      {visuals.length > 0 && (
        <fieldset className="tv-gallery" aria-label={translate('案例与能力照片')}>
          {visuals.slice(0, limit).map((item, position) => (
            <button
              key={item.index}
              type="button"
              className="tv-case-tile"
              aria-label={translate(item.kind === 'video' ? '播放视频：' : '查看大图：') + item.alt}
              data-track="features/catalog/CapabilityMediaGallery.setSelected"
              onClick={() => setSelected(position)}
            >
              <CapabilityMediaThumb item={item} />
              {item.kind === 'video' && <span className="tv-tag">{translate('视频')}</span>}
            </button>
          ))}
        </fieldset>
      )}
      {visuals.length > limit && <p className="tv-muted">{`共 ${visuals.length} 个图片与视频，更多到详情查看`}</p>}
      {documents.length > 0 && <MediaDocuments documents={documents} />}
      {selected !== null && <CapabilityMediaViewer media={visuals} initial={selected} onClose={() => setSelected(null)} />}
    </div>
  );
}

function CapabilityMediaThumb({ item }: { readonly item: CatalogMediaItem }) {
  const translate = useTranslate();
  const [failedPicture, setFailedPicture] = useState('');
  const picture = item.poster || (item.kind === 'image' ? item.src : '');
  if (!picture || picture === failedPicture)
    return <span className="tv-case-placeholder">{translate(picture ? '图片加载失败，点击重试' : '视频案例')}</span>;
  return <img src={designAssetUrl(picture)} alt={item.alt} loading="lazy" onError={() => setFailedPicture(picture)} />;
}

function MediaDocuments({ documents }: { readonly documents: readonly CatalogMediaItem[] }) {
  const translate = useTranslate();
  const [isOpen, setOpen] = useState(false);
  return (
    <details className="media-documents" onToggle={(event) => setOpen(event.currentTarget.open)}>
      <summary>
        <FileText className="tv-icon is-small" aria-hidden />
        {`${translate('附件')}（${documents.length}）`}
        <small>{translate(isOpen ? '收起' : '展开')}</small>
        <ChevronDown className="tv-icon is-small" aria-hidden />
      </summary>
      <ul aria-label={translate('案例文档与附件')}>
        {documents.map((item) => (
          <li key={item.index}>
            <a
              href={designAssetUrl(item.src)}
              target="_blank"
              rel="noopener noreferrer"
              title={item.alt}
              data-track="features/catalog/CapabilityMediaGallery.a"
            >
              <FileText className="tv-icon is-small" aria-hidden />
              <span className="tv-cut">{item.alt}</span>
              <small>{translate('打开附件')}</small>
            </a>
          </li>
        ))}
      </ul>
    </details>
  );
}
