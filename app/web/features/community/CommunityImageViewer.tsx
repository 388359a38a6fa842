import { ZoomIn, ZoomOut } from 'lucide-react';
import { useState } from 'react';
import { GalleryViewer } from '#web/shared/files/GalleryViewer.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import type { CommunityMediaItem } from './communityRecords.ts';

const track = 'features/catalog/CommunityPostContent';

interface ImageViewerProps {
  readonly images: readonly CommunityMediaItem[];
  readonly initial: number;
  readonly onClose: () => void;
}

/** The pictures of a post, one after the other. */
export function CommunityImageViewer({ images, initial, onClose }: ImageViewerProps) {
  const translate = useTranslate();
  const [position, setPosition] = useState(initial);
  const [isZoomed, setZoomed] = useState(false);
  const image = images[position];
  if (!image) return null;
  const zoomLabel = translate(isZoomed ? '适应窗口' : '放大图片');
  const Zoom = isZoomed ? ZoomOut : ZoomIn;
  return (
    <GalleryViewer
      label={translate('帖子图片预览')}
      title={`${translate('帖子图片')} ${position + 1} / ${images.length}`}
      closeLabel={translate('关闭图片预览')}
      track={track}
      position={position}
      count={images.length}
      moveLabels={[translate('上一张图片'), translate('下一张图片')]}
      onMove={(next) => {
        setPosition(next);
        setZoomed(false);
      }}
      onClose={onClose}
      tools={
        <button
          type="button"
          className="tv-button is-quiet is-icon"
          aria-label={zoomLabel}
          title={zoomLabel}
          data-track={`${track}.setZoomed`}
          onClick={() => setZoomed(!isZoomed)}
        >
          <Zoom className="tv-icon" aria-hidden />
        </button>
      }
    >
      <Picture key={image.key} url={image.url} name={`帖子图片 ${position + 1}`} isZoomed={isZoomed} />
    </GalleryViewer>
  );
}

interface PictureProps {
  readonly url: string;
  readonly name: string;
  readonly isZoomed: boolean;
}

function Picture({ url, name, isZoomed }: PictureProps) {
  const [hasFailed, setFailed] = useState(false);
  if (hasFailed) {
    return <CommandButton look="is-quiet" text="图片加载失败，点击重试" track={`${track}.setAttempt`} onPress={() => setFailed(false)} />;
  }
  return <img className={isZoomed ? 'community-zoomed' : undefined} src={url} alt={name} onError={() => setFailed(true)} />;
}
