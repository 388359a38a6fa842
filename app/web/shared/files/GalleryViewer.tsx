import { ChevronLeft, ChevronRight, X } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';

interface GalleryViewerProps {
  readonly label: string;
  /** Says which one of how many is shown. */
  readonly title: string;
  readonly closeLabel: string;
  /** What the element codes of the viewer begin with. */
  readonly track: string;
  readonly position: number;
  readonly count: number;
  readonly onMove: (position: number) => void;
  readonly onClose: () => void;
  /** The names of the buttons that go back and forward, where their texts do not say enough. */
  readonly moveLabels?: readonly [back: string, forward: string];
  /** Further buttons, before the one that closes. */
  readonly tools?: ReactNode;
  /** The picture or the video. */
  readonly children: ReactNode;
}

/** Several pictures over the whole window, one after the other. Behind the last comes the first. */
export function GalleryViewer({ position, count, onMove, ...viewer }: GalleryViewerProps) {
  const { label, title, closeLabel, track, onClose, moveLabels, tools, children } = viewer;
  const translate = useTranslate();
  const closeButton = useRef<HTMLButtonElement>(null);
  const move = (step: number) => onMove((position + step + count) % count);

  const moveByKey = useEffectEvent((event: KeyboardEvent) => {
    const step = steps.get(event.key);
    if (!step || count < 2 || event.altKey || event.metaKey) return;
    event.preventDefault();
    move(step);
  });
  useEffect(() => {
    // On the document: when a video or a retry button goes away with the focus, the keys reach no element of the dialog.
    document.addEventListener('keydown', moveByKey);
    return () => document.removeEventListener('keydown', moveByKey);
  }, []);

  return (
    <ModalDialog
      open
      className="is-viewer"
      label={label}
      track={`${track}.onClose`}
      initialFocus={closeButton}
      cancelOnBackdrop
      onCancel={onClose}
    >
      <header className="tv-dialog-head">
        <h2 aria-live="polite">{title}</h2>
        <div className="tv-buttons">
          {tools}
          <button
            ref={closeButton}
            type="button"
            className="tv-button is-quiet is-icon"
            aria-label={closeLabel}
            title={closeLabel}
            data-track={`${track}.onClose.2`}
            onClick={onClose}
          >
            <X className="tv-icon" aria-hidden />
          </button>
        </div>
      </header>
      <div className="tv-dialog-body">{children}</div>
      {count > 1 && (
        <footer className="tv-dialog-foot">
          <button
            type="button"
            className="tv-button is-quiet"
            aria-label={moveLabels?.[0]}
            data-track={`${track}.move`}
            onClick={() => move(-1)}
          >
            <ChevronLeft className="tv-icon" aria-hidden />
            {translate('上一张')}
          </button>
          <button
            type="button"
            className="tv-button is-quiet"
            aria-label={moveLabels?.[1]}
            data-track={`${track}.move.2`}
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
