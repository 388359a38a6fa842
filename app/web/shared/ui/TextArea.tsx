import type { ComponentProps } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { FormField } from './FormField.tsx';

interface TextAreaProps extends Pick<ComponentProps<'textarea'>, 'rows' | 'required' | 'disabled' | 'placeholder'> {
  readonly label: string;
  /** The name for screen readers, where the label alone does not tell it from others. */
  readonly name?: string;
  readonly longest: number;
  readonly hint?: string;
  readonly error?: string | undefined;
  /** How much is written, where that is not the length of `value`. */
  readonly count?: string;
  readonly value: string;
  readonly track: string;
  readonly onChange: (value: string) => void;
}

/** A field for a long text, with the number of its characters. No key in it sends anything. */
export function TextArea({
  label,
  name = label,
  longest,
  hint,
  error,
  value,
  count = `${value.length}/${longest}`,
  track,
  onChange,
  ...field
}: TextAreaProps) {
  const translate = useTranslate();
  return (
    <FormField title={label} required={field.required ?? false} hint={hint} error={error} count={count}>
      <textarea
        {...field}
        className="tv-input"
        aria-label={translate(name)}
        aria-invalid={error !== undefined}
        placeholder={field.placeholder && translate(field.placeholder)}
        maxLength={longest}
        value={value}
        data-track={track}
        onChange={({ target }) => onChange(target.value)}
      />
    </FormField>
  );
}
