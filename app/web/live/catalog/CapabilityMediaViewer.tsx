import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { designAssetUrl } from '#web/shared/appearance/assetUrl.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import type { CatalogMediaItem } from './mediaItems.ts';

interface CapabilityMediaViewerProps {
  /** Pictures and videos. */
  readonly media: readonly CatalogMediaItem[];
  readonly initial: number;
  readonly onClose: () => void;
}

export function CapabilityMediaViewer({ media, initial, onClose }: CapabilityMediaViewerProps) {
  const translate = useTranslate();
  const [position, setPosition] = useState(initial);
  const move = (step: number) => setPosition((position + step + media.length) % media.length);

  const moveByKey = useEffectEvent((event: KeyboardEvent) => {
    const step = steps.get(event.key);
    if (!step || media.length < 2 || event.altKey || event.metaKey) return;
    event.preventDefault();
    move(step);
  });
  useEffect(() => {
    // A video or a retry button takes the focus along when it goes; then the keys reach no element of the dialog.
    document.addEventListener('keydown', moveByKey);
    return () => document.removeEventListener('keydown', moveByKey);
  }, []);

  const item = media[position];
  if (!item) return null;
  return (
    <ModalDialog
      open
      className="is-viewer"
      label={translate(item.kind === 'video' ? '视频预览' : '图片大图')}
      track="features/catalog/CapabilityMediaGallery.onClose"
      cancelOnBackdrop
      onCancel={onClose}
    >
      <DialogHead
        title={`${item.alt}（${position + 1}/${media.length}）`}
        closeLabel={translate('关闭大图')}
        track="features/catalog/CapabilityMediaGallery.onClose.2"
        onClose={onClose}
      />
      <div className="tv-dialog-body">
        <MediaFile key={position} item={item} />
      </div>
      {media.length > 1 && (
        <footer className="tv-dialog-foot">
          <button
            type="button"
            className="tv-button is-quiet"
            data-track="features/catalog/CapabilityMediaGallery.move"
            onClick={() => move(-1)}
          >
            <ChevronLeft className="tv-icon" aria-hidden />
            {translate('上一张')}
          </button>
          <button
            type="button"
            className="tv-button is-quiet"
            data-track="features/catalog/CapabilityMediaGallery.move.2"
            onClick={() => move(1)}
          >
            {translate('下一张')}
            <ChevronRight className="tv-icon" aria-hidden />
          </button>
        </footer>
      )}
    </ModalDialog>
  );
}

const steps = new Map([
  ['ArrowLeft', -1],
  ['ArrowRight', 1],
]);

function MediaFile({ item }: { readonly item: CatalogMediaItem }) {
  const translate = useTranslate();
  const [failed, setFailed] = useState(false);
  const src = designAssetUrl(item.src);
  if (failed)
    return (
      <button
        type="button"
        className="tv-button is-quiet"
        data-track="features/catalog/CapabilityMediaGallery.setAttempt"
        onClick={() => setFailed(false)}
      >
        {translate('加载失败，点击重试')}
      </button>
    );
  if (item.kind === 'image') return <img src={src} alt={item.alt} onError={() => setFailed(true)} />;
  return (
    // biome-ignore lint/a11y/useMediaCaption: the service has no captions for the videos of its users.
    <video
      src={src}
      poster={item.poster ? designAssetUrl(item.poster) : undefined}
      aria-label={item.alt}
      controls
      playsInline
      preload="metadata"
      onError={() => setFailed(true)}
    />
  );
}
