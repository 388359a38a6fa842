import { ChevronLeft, ChevronRight, Plus } from 'lucide-react';
import { Fragment } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { sectionTabKey, sectionTabLabel, sectionTabLabels } from '#web/shared/navigation/sections.ts';
import { chooseTabByKey } from '#web/shared/ui/chooseTabByKey.ts';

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

interface CapabilityTabBarProps {
  readonly tab: string;
  readonly onTabChange: (tab: string) => void;
  readonly onPublish: () => void;
}

export function CapabilityTabBar({ tab, onTabChange, onPublish }: CapabilityTabBarProps) {
  const translate = useTranslate();
  return (
    <div className="tv-pagehead">
      <CatalogTabs
        items={Object.values(sectionTabLabels.capabilities)}
        value={sectionTabLabel('capabilities', sectionTabKey('capabilities', tab))}
        onChange={onTabChange}
        label="能力范围"
      />
      <button type="button" className="tv-button" data-track="features/catalog/controls.onPublish" onClick={onPublish}>
        <Plus className="tv-icon" aria-hidden />
        {translate('发布能力卡')}
      </button>
    </div>
  );
}

interface CatalogFilterChipsProps {
  readonly label: string;
  readonly options: readonly { readonly value: string; readonly label: string }[];
  readonly selected: string;
  readonly onPick: (value: string) => void;
  /** The element code of the chips. */
  readonly track?: string;
}

export function CatalogFilterChips({
  label,
  options,
  selected,
  onPick,
  track = 'features/catalog/controls.onPick',
}: CatalogFilterChipsProps) {
  const translate = useTranslate();
  return (
    <fieldset className="tv-chips" aria-label={translate(label)}>
      <span className="tv-chips-label">{translate(label)}</span>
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

interface CatalogPaginationProps {
  readonly page: number;
  readonly totalPages: number;
  readonly total: number;
  readonly onChange: (page: number) => void;
}

export function CatalogPagination({ page, totalPages, total, onChange }: CatalogPaginationProps) {
  const translate = useTranslate();
  if (totalPages <= 1) return <p className="tv-pager">{`共 ${total} 项`}</p>;

  const shown = [...new Set([1, page - 1, page, page + 1, totalPages])].filter((number) => number >= 1 && number <= totalPages);
  return (
    <nav className="tv-pager" aria-label={translate('分页')}>
      <span>{`共 ${total} 项 · 第 ${page}/${totalPages} 页`}</span>
      <button
        type="button"
        aria-label={translate('上一页')}
        disabled={page <= 1}
        data-track="features/catalog/controls.onChange.2"
        onClick={() => onChange(page - 1)}
      >
        <ChevronLeft className="tv-icon is-small" aria-hidden />
      </button>
      {shown.map((number, position) => (
        <Fragment key={number}>
          {number - (shown[position - 1] ?? 0) > 1 && <span>…</span>}
          <button
            type="button"
            aria-current={number === page ? 'page' : undefined}
            data-track="features/catalog/controls.onChange.3"
            onClick={() => onChange(number)}
          >
            {number}
          </button>
        </Fragment>
      ))}
      <button
        type="button"
        aria-label={translate('下一页')}
        disabled={page >= totalPages}
        data-track="features/catalog/controls.onChange.4"
        onClick={() => onChange(page + 1)}
      >
        <ChevronRight className="tv-icon is-small" aria-hidden />
      </button>
    </nav>
  );
}
