import { Fragment, type ReactNode, type RefObject, useId, useLayoutEffect, useRef } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface FormFieldProps {
  readonly title: string;
  readonly required?: boolean;
  readonly hint?: string;
  /** How much of what may be written is there, as "3/120". */
  readonly count?: string | undefined;
  readonly error?: string | undefined;
  /** For several controls, each of which brings a name of its own. */
  readonly isGroup?: boolean;
  readonly below?: ReactNode;
  readonly children: ReactNode;
}

/** A control with its name, and with what has to be said of it. */
export function FormField({ title, required, hint, count, error, isGroup, below, children }: FormFieldProps) {
  const translate = useTranslate();
  const noteId = useId();
  const field = useRef<HTMLDivElement>(null);
  useToldNote(field, noteId, error ? 'error' : hint && 'hint');
  useToldDuty(field, required);
  // All that stands in a label is the name of its control.
  const Named = isGroup ? Fragment : 'label';
  return (
    <div ref={field} className="tv-field">
      <Named>
        <span className="tv-label">
          {translate(title)}
          {required && <i aria-hidden>*</i>}
        </span>
        {children}
      </Named>
      {(error || hint || count) && (
        <span className="tv-field-foot">
          {error ? (
            <span id={noteId} className="tv-error" role="alert">
              {translate(error)}
            </span>
          ) : (
            hint && (
              <span id={noteId} className="tv-hint">
                {translate(hint)}
              </span>
            )
          )}
          {count && <span className="tv-count">{count}</span>}
        </span>
      )}
      {below}
    </div>
  );
}

/** Whoever comes to the control hears what stands below it, too. What has to be mended belongs to the control that is marked. */
function useToldNote(field: RefObject<HTMLElement | null>, noteId: string, note: 'error' | 'hint' | '' | undefined) {
  useLayoutEffect(() => {
    const control = note && field.current?.querySelector(note === 'error' ? '[aria-invalid="true"]' : 'input, textarea, select');
    if (!control) return;
    control.setAttribute('aria-describedby', noteId);
    return () => control.removeAttribute('aria-describedby');
  }, [field, noteId, note]);
}

/** The star is only seen. Not every form leaves it to the browser to ask for what is missing. */
function useToldDuty(field: RefObject<HTMLElement | null>, required: boolean | undefined) {
  useLayoutEffect(() => {
    const control =
      required && field.current?.querySelector('input:not([type="checkbox"], [type="radio"], [type="file"]), textarea, select');
    if (!control) return;
    control.setAttribute('aria-required', 'true');
    return () => control.removeAttribute('aria-required');
  }, [field, required]);
}
