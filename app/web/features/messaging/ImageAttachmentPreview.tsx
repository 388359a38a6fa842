/*
 * Shows a small preview of an image attachment and, when pressed, the same image in a dialog. The
 * address comes from the local file if there is one, else from a download. From these follow three
 * states: a failure that offers another try, a wait, and the image itself.
 */
import { X } from 'lucide-react';
import { useRef, useState } from 'react';
import { ModalDialog } from '#web/shared/ui/ModalDialog.tsx';
import { useAttachmentBlob, useObjectUrl } from './attachmentFetch.ts';
import { attachmentDownloadPath } from './attachments.ts';
import './ImageAttachmentPreview.css';

interface ImageAttachmentPreviewProps {
  readonly attachmentId: string;
  /** Spares the way to the service while the user still has the file at hand. */
  readonly localFile?: File | undefined;
}

/** An image that only the user sees so far: about to be sent, or part of a private run. */
export function ImageAttachmentPreview({ attachmentId, localFile }: ImageAttachmentPreviewProps) {
  const [isEnlarged, setEnlarged] = useState(false);
  const local = useObjectUrl(localFile);
  // The second argument holds the download back while a local file is given. The hook itself is
  // called in every render, as React demands the same hooks in the same order.
  const remote = useAttachmentBlob(attachmentDownloadPath(attachmentId), !localFile);
  // The local address goes first; an empty one gives way to that of the download.
  const url = local || remote.url;

  // Asked before the address, since a failed download without an address would otherwise look like
  // one that still runs.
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
  // Neither a failure nor an address: the image is still on its way.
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
        <img src={url} alt="待发送或私密消息中的图片" />
      </button>
      <EnlargedImage open={isEnlarged} url={url} onClose={() => setEnlarged(false)} />
    </>
  );
}

/**
 * Closing keeps no state here: the button, the dialog's own cancelling and a press beside it all
 * end in `onClose`, and the parent then sets `open` to false.
 */
function EnlargedImage({ open, url, onClose }: { readonly open: boolean; readonly url: string; readonly onClose: () => void }) {
  // Lets the dialog put the focus on the closing button when it opens.
  const closeButton = useRef<HTMLButtonElement>(null);
  return (
    <ModalDialog
      open={open}
      label="图片预览"
      className="is-viewer image-viewer"
      onCancel={onClose}
      initialFocus={closeButton}
      cancelOnBackdrop
    >
      <div className="tv-dialog-head">
        <button
          ref={closeButton}
          type="button"
          className="tv-button is-quiet is-icon"
          aria-label="关闭图片预览"
          data-track="features/messaging/ImageAttachmentPreview.onClose"
          onClick={onClose}
        >
          <X className="tv-icon" aria-hidden="true" />
        </button>
      </div>
      <div className="tv-dialog-body">
        <img src={url} alt="图片大图" />
      </div>
    </ModalDialog>
  );
}
