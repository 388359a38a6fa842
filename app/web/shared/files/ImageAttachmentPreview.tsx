import { Paperclip } from 'lucide-react';
import { useState } from 'react';
import { useAttachmentBlob, useObjectUrl } from './attachmentFetch.ts';
import { attachmentDownloadPath } from './attachments.ts';
import { ImageViewer } from './ImageViewer.tsx';
import './ImageAttachmentPreview.css';

interface ImageAttachmentPreviewProps {
  readonly attachmentId: string;
  /** The picked file, as long as this window has it. Then nothing is fetched. */
  readonly localFile?: File | undefined;
}

/** An image that only the user sees so far: about to be sent, or part of a private run. */
export function ImageAttachmentPreview({ attachmentId, localFile }: ImageAttachmentPreviewProps) {
  const [isEnlarged, setEnlarged] = useState(false);
  const [isShowable, setShowable] = useState(true);
  const local = useObjectUrl(localFile);
  const remote = useAttachmentBlob(attachmentDownloadPath(attachmentId), !localFile);
  const url = local || remote.url;

  if (!isShowable) return <Paperclip className="tv-icon" aria-hidden />;
  if (remote.error) {
    return (
      <button
        type="button"
        className="tv-image-preview"
        data-track="features/messaging/ImageAttachmentPreview.retry"
        onClick={remote.retry}
      >
        图片预览加载失败，重试
      </button>
    );
  }
  if (!url) {
    return (
      <span className="tv-image-preview" role="status">
        <span className="tv-spinner" aria-hidden="true" />
        加载图片…
      </span>
    );
  }
  return (
    <>
      <button
        type="button"
        className="tv-image-preview"
        aria-label="查看图片大图"
        data-track="features/messaging/ImageAttachmentPreview.setEnlarged"
        onClick={() => setEnlarged(true)}
      >
        <img src={url} alt="待发送或私密消息中的图片" onError={() => setShowable(false)} />
      </button>
      {isEnlarged && (
        <ImageViewer
          label="图片预览"
          closeLabel="关闭图片预览"
          closeTrack="features/messaging/ImageAttachmentPreview.onClose"
          onClose={() => setEnlarged(false)}
        >
          <img src={url} alt="图片大图" />
        </ImageViewer>
      )}
    </>
  );
}
