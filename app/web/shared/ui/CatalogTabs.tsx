import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { chooseTabByKey } from './chooseTabByKey.ts';

interface CatalogTabsProps {
  /** The labels, each of which is also the identity of its tab. */
  readonly items: readonly string[];
  readonly value: string;
  readonly onChange: (item: string) => void;
  readonly label: string;
  /** The element code of the tabs, or that of each. */
  readonly track?: string | readonly string[];
  /**
   * The id of the part of the page that the tabs change. The chosen tab has this id with `-tab` behind it, for the `aria-labelledby` of
   * that part.
   */
  readonly panel?: string;
  /** How much waits for the user behind a tab, by its label. */
  readonly counts?: Readonly<Record<string, number>>;
  /** `tv-segments` suits the views of a part of the page. */
  readonly className?: string;
  readonly disabled?: boolean;
}

export function CatalogTabs({
  items,
  value,
  onChange,
  label,
  track = 'features/catalog/controls.onChange',
  panel,
  counts = {},
  className = 'tv-tabs',
  disabled = false,
}: CatalogTabsProps) {
  const translate = useTranslate();
  return (
    <div className={className} role="tablist" aria-label={translate(label)}>
      {items.map((item, position) => (
        <button
          key={item}
          ref={item === value ? keepInView : undefined}
          type="button"
          role="tab"
          id={panel && item === value ? `${panel}-tab` : undefined}
          aria-selected={item === value}
          aria-controls={item === value ? panel : undefined}
          tabIndex={item === value ? 0 : -1}
          disabled={disabled}
          data-track={typeof track === 'string' ? track : track[position]}
          onClick={() => onChange(item)}
          onKeyDown={(event) => chooseTabByKey(event, items, onChange)}
        >
          {translate(item)}
          {Boolean(counts[item]) && <span className="tv-badge">{counts[item]}</span>}
        </button>
      ))}
    </div>
  );
}

/** The `ref` of the chosen tab. It keeps the tab in the middle of the list, which scrolls in a narrow window. */
export function keepInView(tab: HTMLElement | null) {
  const list = tab?.parentElement;
  if (!list) return;
  const size = new ResizeObserver(() => {
    list.scrollLeft = tab.offsetLeft - list.offsetLeft - (list.clientWidth - tab.clientWidth) / 2;
  });
  size.observe(list);
  return () => size.disconnect();
}
