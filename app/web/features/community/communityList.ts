import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import type { CommunityListQuery } from './communityApi.ts';
import { type CommunityRowsPage, firstPages, type LoadedRows, nextPages, noRows, withoutRow, withPage } from './loadedRows.ts';

/** What is looked for; empty for all. */
type Question = Pick<CommunityListQuery, 'keyword' | 'status'>;

/** From its beginning, on from where it ends, or all that is shown once more, of which its reader notices nothing but what has changed. */
type Reading = 'first' | 'more' | 'quiet';

export interface CommunityListState<Entry> {
  readonly asked: Question;
  readonly loaded: LoadedRows<Entry>;
  readonly reading: '' | Reading;
  readonly error: string;
  /** What has failed, and is read again by `again`. */
  readonly failed: '' | 'first' | 'more';
  /** How often it has been read from its beginning. What stands open in a row is then read again too. */
  readonly refreshes: number;
}

interface CommunityListParts<Entry> {
  readonly read: (pageNo: number, signal: AbortSignal, asked: Question) => Promise<CommunityRowsPage<Entry>>;
  /** For a reading that fails without a text. */
  readonly fallback: string;
  /** How its reader has left it: it begins with as many pages of the same question. */
  readonly left?: { readonly asked: Question; readonly pageNo: number } | undefined;
}

export type CommunityList<Entry extends { readonly id: string }> = ReturnType<typeof createCommunityList<Entry>>;

/** Reads a list page by page, and follows what its reader does with the rows. The reading that began last counts. */
export function createCommunityList<Entry extends { readonly id: string }>({ read, fallback, left }: CommunityListParts<Entry>) {
  let pagesAtFirst = left?.pageNo ?? 1;
  const { getState, subscribe, update, set, run, stop } = createControllerFrame<CommunityListState<Entry>>({
    initial: { asked: left?.asked ?? {}, loaded: noRows, reading: 'first', error: '', failed: '', refreshes: 0 },
  });

  const pagesFor = { first: () => firstPages(pagesAtFirst), more: nextPages, quiet: ({ pageNo }: LoadedRows<Entry>) => firstPages(pageNo) };

  const load = (reading: Reading) =>
    run(
      async (signal, alive) => {
        set(reading === 'quiet' ? { reading } : { reading, error: '', failed: '' });
        const wanted = pagesFor[reading](getState().loaded);
        try {
          const { asked } = getState();
          const pages = await Promise.all(wanted.map(async (pageNo) => [pageNo, await read(pageNo, signal, asked)] as const));
          if (!alive()) return;
          // What was changed meanwhile stands in the rows of now.
          const { loaded: now, refreshes } = getState();
          const start = reading === 'more' ? now : noRows;
          const loaded = pages.reduce<LoadedRows<Entry>>((rows, [pageNo, page]) => withPage(rows, pageNo, page), start);
          pagesAtFirst = 1;
          set({ loaded, reading: '', refreshes: reading === 'first' ? refreshes + 1 : refreshes });
        } catch (failure) {
          if (alive()) set(reading === 'quiet' ? { reading: '' } : { reading: '', error: failureText(failure, fallback), failed: reading });
        }
      },
      { whileRunning: 'replace' },
    );

  function alter(change: (loaded: LoadedRows<Entry>) => LoadedRows<Entry>) {
    update((state) => ({ ...state, loaded: change(state.loaded) }));
    const { reading } = getState();
    // What is being read may be older.
    if (reading) void load(reading);
  }

  return {
    getState,
    subscribe,
    stop,
    refresh: () => load('first'),
    more: () => load('more'),
    /** Takes over what others have changed. */
    keepFresh: () => load('quiet'),
    again: () => load(getState().failed || 'first'),
    /** The rows so far do not answer another question. */
    ask: (asked: Question) => {
      pagesAtFirst = 1;
      set({ asked, loaded: noRows });
      return load('first');
    },
    change(id: string, change: (entry: Entry) => Entry) {
      const changed = (row: Entry) => (row.id === id ? change(row) : row);
      // A list of one state alone loses whatever goes on to another.
      alter((loaded) => ({ ...loaded, rows: loaded.rows.map(changed), left: loaded.left + 1 }));
    },
    remove(id: string) {
      alter((loaded) => withoutRow(loaded, id));
      const { reading, loaded } = getState();
      if (!reading && loaded.rows.length === 0 && loaded.hasMore) void load('first');
    },
  };
}
