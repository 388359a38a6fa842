import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { FormField } from './FormField.tsx';

interface SelectFieldProps {
  readonly title: string;
  /** The name for screen readers, where the title alone does not tell it from others. */
  readonly name?: string;
  readonly value: string;
  /** Code and name of each. */
  readonly options: readonly (readonly [code: string, label: string])[];
  readonly required?: boolean;
  readonly disabled?: boolean;
  readonly hint?: string;
  readonly track: string;
  readonly onChange: (code: string) => void;
}

/** A choice of one option, with its label. */
export function SelectField({ title, name = title, value, options, required, disabled, hint, track, onChange }: SelectFieldProps) {
  const translate = useTranslate();
  return (
    <FormField title={title} required={required} hint={hint}>
      <select
        className="tv-select tv-input"
        value={value}
        required={required}
        disabled={disabled}
        aria-label={translate(name)}
        data-track={track}
        onChange={({ target }) => onChange(target.value)}
      >
        {options.map(([code, label]) => (
          <option key={code} value={code}>
            {translate(label)}
          </option>
        ))}
      </select>
    </FormField>
  );
}
