import type { FormEvent, ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface IntegrationFormProps {
  /** What became of reading and sending. */
  readonly status: ReactNode;
  readonly submitLabel: string;
  /** Nothing can be sent now. */
  readonly disabled: boolean;
  readonly busy: boolean;
  readonly track: string;
  /** Stands before the submit button. */
  readonly actions?: ReactNode;
  readonly onSubmit: () => void;
  /** Panels of one sheet. */
  readonly children: ReactNode;
}

/** A form of these views. The browser checks its fields before anything is sent. */
export function IntegrationForm({ status, submitLabel, disabled, busy, track, actions, onSubmit, children }: IntegrationFormProps) {
  const translate = useTranslate();
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!disabled) onSubmit();
  };
  return (
    <form className="tv-stack" autoComplete="off" onSubmit={submit}>
      <div className="tv-panels">{children}</div>
      <div className="tv-actionbar">
        {status}
        {actions}
        <button className="tv-button is-primary" type="submit" disabled={disabled} aria-busy={busy} data-track={track}>
          {busy && <span className="tv-spinner" aria-hidden />}
          {translate(submitLabel)}
        </button>
      </div>
    </form>
  );
}
