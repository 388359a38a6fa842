import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface CatalogFilterChipsProps {
  readonly label: string;
  /** The name for screen readers, where the label alone does not say what is filtered. */
  readonly name?: string;
  readonly options: readonly { readonly value: string; readonly label: string }[];
  readonly selected: string;
  readonly onPick: (value: string) => void;
  /** The element code of the chips. */
  readonly track?: string;
  /** For options that need no label to be understood. */
  readonly hidesLabel?: boolean;
}

export function CatalogFilterChips({
  label,
  name = label,
  options,
  selected,
  onPick,
  track = 'features/catalog/controls.onPick',
  hidesLabel = false,
}: CatalogFilterChipsProps) {
  const translate = useTranslate();
  return (
    <fieldset className="tv-chips" aria-label={translate(name)}>
      {!hidesLabel && <span className="tv-chips-label">{translate(label)}</span>}
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          className="tv-chip"
          aria-pressed={option.value === selected}
          data-track={track}
          onClick={() => onPick(option.value)}
        >
          {translate(option.label)}
        </button>
      ))}
    </fieldset>
  );
}
