import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { chooseTabByKey } from './chooseTabByKey.ts';

interface CatalogTabsProps {
  /** The labels, each of which is also the identity of its tab. */
  readonly items: readonly string[];
  readonly value: string;
  readonly onChange: (item: string) => void;
  readonly label: string;
  /** The element code of the tabs. */
  readonly track?: string;
}

export function CatalogTabs({ items, value, onChange, label, track = 'features/catalog/controls.onChange' }: CatalogTabsProps) {
  const translate = useTranslate();
  return (
    <div className="tv-tabs" role="tablist" aria-label={translate(label)}>
      {items.map((item) => (
        <button
          key={item}
          type="button"
          role="tab"
          aria-selected={item === value}
          tabIndex={item === value ? 0 : -1}
          data-track={track}
          onClick={() => onChange(item)}
          onKeyDown={(event) => chooseTabByKey(event, items, onChange)}
        >
          {translate(item)}
        </button>
      ))}
    </div>
  );
}
