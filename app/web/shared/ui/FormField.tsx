import { Fragment, type ReactNode, type RefObject, useId, useLayoutEffect, useRef } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface FormFieldProps {
  readonly title: string;
  readonly required?: boolean;
  readonly hint?: string;
  /** How much is written of what may be, such as "3/120". */
  readonly count?: string | undefined;
  readonly error?: string | undefined;
  /** For several controls, each of which brings a name of its own. */
  readonly isGroup?: boolean;
  readonly below?: ReactNode;
  readonly children: ReactNode;
}

/** A control with its label, and below it a hint or an error and the count. */
export function FormField({ title, required, hint, count, error, isGroup, below, children }: FormFieldProps) {
  const translate = useTranslate();
  const noteId = useId();
  const field = useRef<HTMLDivElement>(null);
  useAriaDescription(field, noteId, error ? 'error' : hint && 'hint');
  useAriaRequired(field, required);
  // All text in a `label` becomes the name of its control, so a group has none.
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

/** Has screen readers read the hint or the error with the control. An error belongs to the control that is marked as invalid. */
function useAriaDescription(field: RefObject<HTMLElement | null>, noteId: string, note: 'error' | 'hint' | '' | undefined) {
  useLayoutEffect(() => {
    const control = note && field.current?.querySelector(note === 'error' ? '[aria-invalid="true"]' : 'input, textarea, select');
    if (!control) return;
    control.setAttribute('aria-describedby', noteId);
    return () => control.removeAttribute('aria-describedby');
  }, [field, noteId, note]);
}

/** Tells screen readers that the field is required, because they do not read the star. Forms that check by themselves set no `required`. */
function useAriaRequired(field: RefObject<HTMLElement | null>, required: boolean | undefined) {
  useLayoutEffect(() => {
    const control =
      required && field.current?.querySelector('input:not([type="checkbox"], [type="radio"], [type="file"]), textarea, select');
    if (!control) return;
    control.setAttribute('aria-required', 'true');
    return () => control.removeAttribute('aria-required');
  }, [field, required]);
}
