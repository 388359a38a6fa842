import { Search } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface SearchFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'placeholder' | 'onChange'> {
  readonly label: string;
  /** The placeholder. By default the label. */
  readonly hint?: string;
  readonly value: string;
  readonly track: string;
  /** It stands among other fields, and looks like them. */
  readonly isField?: boolean;
  readonly onChange: (words: string) => void;
  /** What stands at the end of the field, such as a button that clears it. */
  readonly children?: ReactNode;
}

/** The words that one searches for. */
export function SearchField({ label, hint = label, track, isField = false, onChange, children, ...input }: SearchFieldProps) {
  const translate = useTranslate();
  return (
    <label className={`tv-search ${isField ? 'is-field' : ''}`}>
      <Search className="tv-icon" aria-hidden />
      <input
        type="search"
        placeholder={translate(hint)}
        aria-label={translate(label)}
        data-track={track}
        data-analytics-kind="search"
        {...input}
        onChange={({ target }) => onChange(target.value)}
      />
      {children}
    </label>
  );
}
