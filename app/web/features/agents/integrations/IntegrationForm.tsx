import type { FormEvent, ReactNode } from 'react';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';

interface IntegrationFormProps {
  /** What became of reading and sending. */
  readonly status: ReactNode;
  readonly submitLabel: string;
  /** What the button says meanwhile, where that is something else. */
  readonly busyLabel?: string;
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
export function IntegrationForm(props: IntegrationFormProps) {
  const { status, submitLabel, busyLabel = submitLabel, disabled, busy, track, actions, onSubmit, children } = props;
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
        <CommandButton look="is-primary" text={submitLabel} busyText={busyLabel} isBusy={busy} disabled={disabled} track={track} />
      </div>
    </form>
  );
}
