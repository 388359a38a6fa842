import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { ModalFrame, type ModalFrameProps, trackOf } from './ModalFrame.tsx';

/** What every dialog is given that hands something over. */
export interface SubmitDialogProps {
  readonly submitting: boolean;
  /** Why the last attempt failed; empty when none did. */
  readonly error: string;
  readonly onClose: () => void;
}

interface SubmitFrameProps extends SubmitDialogProps, ModalFrameProps {
  readonly submitText: string;
  /** The name of the dialog in its element codes. */
  readonly name: string;
  readonly canSubmit: boolean;
  readonly isDanger?: boolean;
  readonly onSubmit: () => void;
}

export function SubmitFrame(props: SubmitFrameProps) {
  const { submitText, name, canSubmit, isDanger, submitting, error, onSubmit, children, ...frame } = props;
  return (
    <ModalFrame {...frame}>
      <div className="tv-dialog-body">
        {children}
        <Notice tone="error" text={error} />
      </div>
      <footer className="tv-dialog-foot">
        <CommandButton text="取消" track={trackOf(`${name}.onClose`)} onPress={frame.onClose} />
        <button
          className={`tv-button is-primary ${isDanger ? 'is-danger' : ''}`}
          type="button"
          disabled={!canSubmit}
          // It keeps the focus, so that one can try again or leave by keyboard.
          aria-disabled={submitting}
          aria-busy={submitting}
          data-track={trackOf(`${name}.onSubmit`)}
          onClick={() => submitting || onSubmit()}
        >
          {submitting && <span className="tv-spinner" aria-hidden="true" />}
          {submitText}
        </button>
      </footer>
    </ModalFrame>
  );
}
