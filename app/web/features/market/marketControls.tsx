/*
 * Supplies the controls that the market lists share: the search form, the toggle of the filter
 * panel, two kinds of chip rows and the notice for an empty list. They keep no search state of
 * their own but show the values passed in and report changes through callbacks, so a caller has to
 * feed the new value back. Placeholder, title and description are translated here, which is why
 * callers pass the plain wording.
 */
import { ChevronDown, ChevronUp, Search, SearchX, X } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CatalogFilterChips } from '#web/shared/ui/CatalogFilterChips.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import type { MarketSearchState } from './useMarketSearch.ts';

interface MarketSearchBarProps {
  readonly draft: string;
  readonly onDraft: (text: string) => void;
  /**
   * Carries no text, so the caller searches with the draft that it already holds.
   */
  readonly onSearch: () => void;
  readonly onClear: () => void;
  readonly placeholder: string;
  /** The page's own control beside the text. */
  readonly action?: ReactNode;
}

export function MarketSearchBar({ draft, onDraft, onSearch, onClear, placeholder, action }: MarketSearchBarProps) {
  const translate = useTranslate();
  // Needed to give the focus back to the field after clearing.
  const input = useRef<HTMLInputElement>(null);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a search element around the form would come between its styles.
    <form
      className="tv-search is-field"
      role="search"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        onSearch();
      }}
    >
      <Search className="tv-icon" aria-hidden />
      <input
        ref={input}
        type="search"
        value={draft}
        maxLength={100}
        placeholder={translate(placeholder)}
        aria-label={translate(placeholder)}
        data-analytics-kind="search"
        data-track="MarketPages.input"
        onChange={(event) => onDraft(event.target.value)}
        onKeyDown={(event) => {
          // Enter ends a composition before it sends a search.
          if (event.key === 'Enter' && event.nativeEvent.isComposing) event.preventDefault();
        }}
      />
      {draft && (
        <button
          type="button"
          className="tv-button is-quiet is-small is-icon"
          aria-label={translate('清空搜索')}
          data-track="MarketPages.onClear"
          onClick={() => {
            onClear();
            // The clear button is rendered only while there is a draft, so it disappears once the
            // draft is emptied, and the keyboard focus would be lost with it.
            input.current?.focus();
          }}
        >
          <X className="tv-icon is-small" aria-hidden />
        </button>
      )}
      {action}
    </form>
  );
}

interface FilterToggleProps {
  /**
   * The toggle reads nothing that depends on the shape of the filters, so a search with any set of
   * filters fits.
   */
  readonly search: MarketSearchState<unknown>;
  readonly track: string;
}

/** Shows also while the filters are folded away that some are set. */
export function FilterToggle({ search: { isPanelOpen, isFiltered, togglePanel }, track }: FilterToggleProps) {
  const translate = useTranslate();
  // The name is capitalised because JSX would take a lower-case one for an HTML element.
  const Chevron = isPanelOpen ? ChevronUp : ChevronDown;
  return (
    <button
      type="button"
      className={`tv-button is-small ${isFiltered ? 'is-soft' : 'is-quiet'}`}
      aria-expanded={isPanelOpen}
      aria-description={isFiltered ? translate('已设筛选条件') : undefined}
      data-track={track}
      onClick={togglePanel}
    >
      {translate('筛选')}
      <Chevron className="tv-icon is-small" aria-hidden />
    </button>
  );
}

interface FilterRowProps {
  readonly label: string;
  readonly value: string;
  readonly onChange: (value: string) => void;
}

/**
 * Each item is both the label and the value: picking 人工 reports 人工, and turning that into a
 * parameter is left to the query.
 */
export const FilterChipRow = ({ label, items, value, onChange }: FilterRowProps & { readonly items: readonly string[] }) => (
  <CatalogFilterChips
    label={label}
    options={items.map((item) => ({ value: item, label: item }))}
    selected={value}
    onPick={onChange}
    track="MarketPages.onChange"
  />
);

type FilterOptions = readonly { readonly value: string; readonly label: string }[];

/**
 * Here the value differs from the label: the chip 人工 reports 'human', which can go into the query
 * as it is.
 */
export const FilterOptionRow = ({ label, options, value, onChange }: FilterRowProps & { readonly options: FilterOptions }) => (
  <CatalogFilterChips label={label} options={options} selected={value} onPick={onChange} track="MarketPages.onChange.2" />
);

interface MarketEmptyStateProps {
  readonly title: string;
  readonly description: string;
  readonly onReset: () => void;
  /**
   * Given where the button does something other than reset, such as refreshing the list or
   * publishing a task.
   */
  readonly resetLabel?: string;
}

export function MarketEmptyState({ title, description, onReset, resetLabel = '重置筛选' }: MarketEmptyStateProps) {
  const translate = useTranslate();
  return (
    <div className="tv-empty">
      <SearchX className="tv-icon" aria-hidden />
      <h2>{translate(title)}</h2>
      <p>{translate(description)}</p>
      <CommandButton look="is-primary" text={resetLabel} track="MarketPages.onReset" onPress={onReset} />
    </div>
  );
}
