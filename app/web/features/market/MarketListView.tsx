import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { LiveCatalogStatus } from '#web/live/catalog/LiveCatalogStatus.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { onLeaving } from '#web/shared/navigation/onLeaving.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { isFocusIdle } from '#web/shared/ui/focusWhenIdle.ts';
import { HitCount } from '#web/shared/ui/HitCount.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { MarketPager } from './MarketPager.tsx';
import { FilterToggle, MarketSearchBar } from './marketControls.tsx';
import { type MarketListState, marketPageSize } from './useMarketList.ts';
import type { MarketSearchState } from './useMarketSearch.ts';
import './MarketListView.css';

interface MarketListViewProps {
  readonly list: MarketListState<unknown>;
  readonly search: MarketSearchState<unknown>;
  /** The name of the list. */
  readonly label: string;
  readonly placeholder: string;
  readonly banner?: ReactNode;
  /** What unfolds below the search. */
  readonly filterRows?: ReactNode;
  /** The only condition of a list, which stands in the search itself. */
  readonly condition?: ReactNode;
  /** Tells this list's filters from those of the tasks in the analytics. */
  readonly trackEnd?: string;
  /** Whether its cards show pictures, and are higher for it. */
  readonly hasPictures?: boolean;
  /** Whether one can turn the page also while it is read, or has failed. */
  readonly keepsPager?: boolean;
  /** What is said when the list has nothing to show. */
  readonly empty: ReactNode;
  readonly children: ReactNode;
}

/** A list with its search, its filters and its pager. */
export function MarketListView({
  list,
  search,
  label,
  placeholder,
  banner,
  filterRows,
  condition,
  trackEnd = '',
  hasPictures = false,
  keepsPager = false,
  empty,
  children,
}: MarketListViewProps) {
  const translate = useTranslate();
  const toolbar = useRef<HTMLDivElement>(null);
  const results = useRef<HTMLElement>(null);
  const openPage = (page: number) => {
    search.openPage(page);
    // One reads the page from its top.
    results.current?.focus({ preventScroll: true });
    toolbar.current?.scrollIntoView({ block: 'nearest' });
  };
  const isRead = !list.isReading && !list.error;
  const lastPage = Math.max(1, Math.ceil(list.total / marketPageSize));
  // The list has grown shorter, or is now that of another account.
  const isBeyondEnd = isRead && search.page > lastPage;
  useEffect(() => {
    if (isBeyondEnd) search.openPage(lastPage);
  });
  useOpenedControl(results, search.openedFrom, isRead);

  return (
    <>
      <LiveCatalogStatus state={list} />
      <HitCount count={isRead && search.isNarrowed ? list.total : undefined} />
      <div ref={toolbar} className="tv-toolbar">
        <MarketSearchBar
          draft={search.draft}
          onDraft={search.setDraft}
          onSearch={search.submit}
          onClear={search.clear}
          placeholder={placeholder}
          action={condition ?? <FilterToggle search={search} track={`MarketPages.setExpanded${trackEnd}`} />}
        />
        {banner}
      </div>
      {search.isPanelOpen && (
        <div className="tv-filterpanel">
          {filterRows}
          <CommandButton look="is-quiet is-small" text="重置" track={`MarketPages.reset${trackEnd}`} onPress={search.reset} />
        </div>
      )}
      {!list.error && (
        <section
          ref={results}
          className={`tv-stack market-results ${hasPictures ? 'has-pictures' : ''}`}
          aria-label={translate(label)}
          aria-busy={list.isReading}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: from here one scrolls the list by keyboard.
          tabIndex={0}
        >
          {list.isReading ? <LoadingSkeleton count={marketPageSize} silent /> : list.rows.length > 0 ? children : empty}
        </section>
      )}
      {(isRead || list.total > 0) && (
        <MarketPager page={search.page} total={list.total} pageSize={marketPageSize} hidden={!isRead && !keepsPager} onChange={openPage} />
      )}
    </>
  );
}

/** Whoever comes back from a card's page goes on at this card, however far down it stands. */
function useOpenedControl(results: RefObject<HTMLElement | null>, openedFrom: RefObject<number>, isRead: boolean) {
  useLayoutEffect(() => {
    if (!isRead) return;
    if (isFocusIdle()) controlsIn(results.current)[openedFrom.current]?.focus();
    openedFrom.current = -1;
  }, [results, openedFrom, isRead]);
  useLayoutEffect(
    () =>
      onLeaving(() => {
        openedFrom.current = controlsIn(results.current).findIndex((control) => control.matches(':focus'));
      }),
    [results, openedFrom],
  );
}

const controlsIn = (list: HTMLElement | null) => [...(list?.querySelectorAll<HTMLElement>('a, button') ?? [])];
