import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useLocation } from 'react-router';
import { keepReturnPoint, type ReturnPoint } from '#web/shared/navigation/returnPoint.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';

/** What the user has asked a market for. */
export interface MarketSearch<Filters> {
  readonly keyword: string;
  readonly filters: Filters;
  readonly page: number;
}

/** How the user has left a market for another page. */
interface LeftMarket {
  readonly search: unknown;
  readonly control: number;
}

/** By the account and the place in the window's history. */
const leftMarkets = new Map<string, LeftMarket>();

/** Keeps what is typed, `draft`, apart from what is asked. Whatever changes besides the page leads back to the first one. */
export function useMarketSearch<Filters>(defaultFilters: Filters) {
  const [[search, setSearch], openedFrom] = useLeftMarket<MarketSearch<Filters>>({ keyword: '', filters: defaultFilters, page: 1 });
  const [draft, setDraft] = useState(search.keyword);
  const change = (part: Partial<MarketSearch<Filters>>) => setSearch((old) => ({ ...old, page: 1, ...part }));
  const restart = (part: Partial<MarketSearch<Filters>>) => {
    setDraft('');
    change({ keyword: '', ...part });
  };
  return {
    ...search,
    draft,
    setDraft,
    submit: () => change({ keyword: draft.trim() }),
    clear: () => restart({}),
    reset: () => restart({ filters: defaultFilters }),
    filter: <Name extends keyof Filters>(name: Name, value: Filters[Name]) => change({ filters: { ...search.filters, [name]: value } }),
    openPage: (page: number) => change({ page }),
    /** Which control of the list has led to another page; none is below 0. */
    openedFrom,
  };
}

export type MarketSearchState<Filters> = ReturnType<typeof useMarketSearch<Filters>>;

/**
 * Whoever comes back, from a task for example, finds the list as it was, by the page's own way back as by the browser's.
 * Another tab of the market begins anew all the same.
 */
function useLeftMarket<Search>(first: Search) {
  const { key, pathname, search, state: returned } = useLocation();
  const keyOf = (place: string) => `${currentUserId()}:${place}`;
  const leftPlace = leftMarkets.has(keyOf(key)) ? key : ((returned as ReturnPoint | null)?.place ?? key);
  const [left] = useState(() => leftMarkets.get(keyOf(leftPlace)));
  const state = useState((left?.search as Search | undefined) ?? first);
  const openedFrom = useRef(left?.control ?? -1);
  const enter = useEffectEvent(() => {
    leftMarkets.delete(keyOf(leftPlace));
    keepReturnPoint(pathname, { address: pathname + search, place: key });
  });
  const leave = useEffectEvent(() => {
    if (window.location.pathname !== pathname) leftMarkets.set(keyOf(key), { search: state[0], control: openedFrom.current });
  });
  useEffect(() => {
    enter();
    return () => leave();
  }, []);
  return [state, openedFrom] as const;
}
