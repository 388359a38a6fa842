import { useRef, useState } from 'react';
import { isEqual } from '#web/shared/commands/mergeEdits.ts';
import { useRestoredPage } from '#web/shared/navigation/useRestoredPage.ts';

/** What the user has asked a market for. */
export interface MarketSearch<Filters> {
  readonly keyword: string;
  readonly filters: Filters;
  readonly page: number;
}

interface LeftMarket<Filters> {
  readonly search: MarketSearch<Filters>;
  readonly control: number;
  readonly isPanelOpen: boolean;
}

/** Keeps what is typed, `draft`, apart from what is asked. Whatever changes besides the page leads back to the first one. */
export function useMarketSearch<Filters>(defaultFilters: Filters) {
  const left = useRestoredPage((): LeftMarket<Filters> => ({ search, control: openedFrom.current, isPanelOpen }));
  const [search, setSearch] = useState<MarketSearch<Filters>>(left?.search ?? { keyword: '', filters: defaultFilters, page: 1 });
  const openedFrom = useRef(left?.control ?? -1);
  const [isPanelOpen, setPanelOpen] = useState(left?.isPanelOpen ?? false);
  const [draft, setDraft] = useState(search.keyword);
  const change = (part: Partial<MarketSearch<Filters>>) => setSearch((old) => ({ ...old, page: 1, ...part }));
  const restart = (part: Partial<MarketSearch<Filters>>) => {
    setDraft('');
    change({ keyword: '', ...part });
  };
  const isFiltered = !isEqual(search.filters, defaultFilters);
  return {
    ...search,
    isFiltered,
    /** Whether it is less than everything that was asked for. */
    isNarrowed: search.keyword !== '' || isFiltered,
    draft,
    setDraft,
    submit: () => change({ keyword: draft.trim() }),
    clear: () => restart({}),
    reset: () => restart({ filters: defaultFilters }),
    filter: <Name extends keyof Filters>(name: Name, value: Filters[Name]) => change({ filters: { ...search.filters, [name]: value } }),
    openPage: (page: number) => change({ page }),
    /** The filters are unfolded. */
    isPanelOpen,
    togglePanel: () => setPanelOpen(!isPanelOpen),
    /** Which control of the list has led to another page; none is below 0. */
    openedFrom,
  };
}

export type MarketSearchState<Filters> = ReturnType<typeof useMarketSearch<Filters>>;
