/*
 * Shows one entry of a media list at a time inside a gallery frame. The outer component owns the
 * position and passes its setter to the frame, which moves through the list; the inner one draws
 * the entry as an image or a video. A failed load swaps the entry for a retry button.
 */
import { useState } from 'react';
import { designAssetUrl } from '#web/shared/appearance/assetUrl.ts';
import { GalleryViewer } from '#web/shared/files/GalleryViewer.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import type { CatalogMediaItem } from './mediaItems.ts';

interface CapabilityMediaViewerProps {
  /** Pictures and videos. */
  readonly media: readonly CatalogMediaItem[];
  /**
   * Zero-based place in `media`. It only seeds the state at mount, so a later change of this prop
   * does not move the viewer.
   */
  readonly initial: number;
  readonly onClose: () => void;
}

export function CapabilityMediaViewer({ media, initial, onClose }: CapabilityMediaViewerProps) {
  const translate = useTranslate();
  const [position, setPosition] = useState(initial);
  const item = media[position];
  // An empty list or a position beyond its end shows nothing.
  if (!item) return null;
  return (
    <GalleryViewer
      label={translate(item.kind === 'video' ? '视频预览' : '图片大图')}
      title={`${item.alt}（${position + 1}/${media.length}）`}
      closeLabel={translate('关闭大图')}
      track="features/catalog/CapabilityMediaGallery"
      position={position}
      count={media.length}
      onMove={setPosition}
      onClose={onClose}
    >
      <MediaFile key={position} item={item} />
    </GalleryViewer>
  );
}

function MediaFile({ item }: { readonly item: CatalogMediaItem }) {
  // The caller's `key={position}` gives each place a fresh state, so a failure does not carry over
  // to the next file. Clearing it mounts the element anew, which starts another load.
  const [failed, setFailed] = useState(false);
  const src = designAssetUrl(item.src);
  if (failed)
    return (
      <CommandButton
        look="is-quiet"
        text="加载失败，点击重试"
        track="features/catalog/CapabilityMediaGallery.setAttempt"
        onPress={() => setFailed(false)}
      />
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
