import { X } from 'lucide-react';
import type { MouseEventHandler, ReactNode, Ref } from 'react';

interface DialogHeadProps {
  /** Stands small above the title. */
  readonly eyebrow?: string;
  readonly title: string;
  readonly closeLabel: string;
  /** The element code of the close button. */
  readonly track: string;
  readonly disabled?: boolean;
  /** For a dialog that begins with the focus there. */
  readonly closeButton?: Ref<HTMLButtonElement>;
  /** For a dialog that comes while the user may be typing: the focus begins here, where no key does anything. */
  readonly heading?: Ref<HTMLHeadingElement>;
  readonly onClose: MouseEventHandler<HTMLButtonElement>;
  /** What the dialog is about. */
  readonly children?: ReactNode;
}

export const DialogHead = ({ eyebrow, title, closeLabel, track, disabled, closeButton, heading, onClose, children }: DialogHeadProps) => (
  <header className="tv-dialog-head">
    {eyebrow && <small>{eyebrow}</small>}
    <h2 ref={heading} tabIndex={heading ? -1 : undefined}>
      {title}
    </h2>
    <button
      ref={closeButton}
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
