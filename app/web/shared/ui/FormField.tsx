import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface FormFieldProps {
  readonly title: string;
  readonly required?: boolean;
  readonly hint?: string;
  /** How much of what may be written is there, as "3/120". */
  readonly count?: string | undefined;
  readonly error?: string | undefined;
  /** By which the control names the error as what describes it. */
  readonly errorId?: string;
  /** For several controls, each of which brings a name of its own. */
  readonly isGroup?: boolean;
  readonly below?: ReactNode;
  readonly children: ReactNode;
}

/** A control with its name, and with what has to be said of it. */
export function FormField({ title, required, hint, count, error, errorId, isGroup, below, children }: FormFieldProps) {
  const translate = useTranslate();
  const Field = isGroup ? 'div' : 'label';
  return (
    <Field className="tv-field">
      <span className="tv-label">
        {translate(title)}
        {required && <i aria-hidden>*</i>}
      </span>
      {children}
      {(error || hint || count) && (
        <span className="tv-field-foot">
          {error ? (
            <span id={errorId} className="tv-error" role="alert">
              {translate(error)}
            </span>
          ) : (
            hint && <span className="tv-hint">{translate(hint)}</span>
          )}
          {count && <span className="tv-count">{count}</span>}
        </span>
      )}
      {below}
    </Field>
  );
}
