import { X } from 'lucide-react';
import type { ReactNode } from 'react';

interface DialogHeadProps {
  readonly title: string;
  readonly closeLabel: string;
  /** The element code of the close button. */
  readonly track: string;
  readonly disabled?: boolean;
  readonly onClose: () => void;
  /** What the dialog is about. */
  readonly children?: ReactNode;
}

export const DialogHead = ({ title, closeLabel, track, disabled, onClose, children }: DialogHeadProps) => (
  <header className="tv-dialog-head">
    <h2>{title}</h2>
    <button
      className="tv-button is-quiet is-icon"
      type="button"
      aria-label={closeLabel}
      title={closeLabel}
      disabled={disabled}
      data-track={track}
      onClick={onClose}
    >
      <X className="tv-icon" aria-hidden />
    </button>
    {children && <p>{children}</p>}
  </header>
);
