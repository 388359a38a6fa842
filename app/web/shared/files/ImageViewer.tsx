import { X } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import './ImageViewer.css';

interface ImageViewerProps {
  readonly label: string;
  readonly closeLabel: string;
  /** The element code of the layer. */
  readonly track?: string;
  readonly closeTrack: string;
  readonly onClose: () => void;
  /** The image, or what is shown in its place. A press anywhere else closes. */
  readonly children: ReactNode;
}

/** One image over the whole window. */
export function ImageViewer({ label, closeLabel, track, closeTrack, onClose, children }: ImageViewerProps) {
  const closeButton = useRef<HTMLButtonElement>(null);
  return (
    <ModalDialog
      open
      label={label}
      className="is-viewer image-viewer"
      onCancel={onClose}
      initialFocus={closeButton}
      cancelOnBackdrop
      track={track}
    >
      <div className="tv-dialog-head">
        <button
          ref={closeButton}
          type="button"
          className="tv-button is-quiet is-icon"
          aria-label={closeLabel}
          title={closeLabel}
          data-track={closeTrack}
          onClick={onClose}
        >
          <X className="tv-icon" aria-hidden="true" />
        </button>
      </div>
      <div className="tv-dialog-body">{children}</div>
    </ModalDialog>
  );
}
