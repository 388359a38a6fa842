import { pickFlag, type Row, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';

/** The rows of a list that have been read so far, page after page. */
export interface LoadedRows<Entry> {
  readonly rows: readonly Entry[];
  readonly total: number;
  /** The last page that was read; 0 before the first. */
  readonly pageNo: number;
  readonly hasMore: boolean;
  /** How many rows have left the list since then. As many have moved up from the pages that were not read yet. */
  readonly left: number;
}

export interface CommunityRowsPage<Entry> {
  readonly list: readonly Entry[];
  /** `NaN` when the service does not say. */
  readonly total: number;
  readonly hasMore: boolean | undefined;
}

interface Keyed {
  readonly id: string;
}

export const communityPageSize = 20;

export const noRows: LoadedRows<never> = { rows: [], total: 0, pageNo: 0, hasMore: false, left: 0 };

export const readRowsPage =
  <Entry>(toEntry: (row: Row) => Entry) =>
  (answer: unknown): CommunityRowsPage<Entry> => {
    const page = recordOrEmpty(answer);
    const list = readList(answer).map((row) => toEntry(recordOrEmpty(row)));
    return { list, total: page.total === undefined ? Number.NaN : Number(page.total), hasMore: pickFlag(page, 'hasMore') };
  };

export const firstPages = (count: number): readonly number[] => Array.from({ length: count }, (_, place) => place + 1);

/** The pages that bring further rows: the last one again when rows have left the list, as others have taken their places. */
export function nextPages({ pageNo, left }: LoadedRows<unknown>): readonly number[] {
  const again = Math.min(pageNo, Math.ceil(left / communityPageSize));
  return Array.from({ length: again + 1 }, (_, place) => pageNo + 1 - again + place);
}

export function withPage<Entry extends Keyed>(
  loaded: LoadedRows<Entry>,
  pageNo: number,
  page: CommunityRowsPage<Entry>,
): LoadedRows<Entry> {
  const rows = mergeCommunityRows(loaded.rows, page.list);
  return { rows, total: page.total || 0, pageNo, hasMore: communityHasMore(rows.length, page), left: 0 };
}

/** What moves down while one reads comes twice. Rows without an id are never taken for one another. */
export function mergeCommunityRows<Entry extends Keyed>(current: readonly Entry[], added: readonly Entry[]): readonly Entry[] {
  const seen = new Set<string>();
  return [...current, ...added].filter(({ id }) => !id || (!seen.has(id) && seen.add(id)));
}

/** A full page may have another one behind it, unless the service knows better. */
export const communityHasMore = (count: number, { list, total, hasMore }: CommunityRowsPage<unknown>): boolean =>
  hasMore ?? (list.length >= communityPageSize && !(count >= total));

export function withoutRow<Entry extends Keyed>(loaded: LoadedRows<Entry>, id: string): LoadedRows<Entry> {
  const rows = loaded.rows.filter((row) => row.id !== id);
  const gone = loaded.rows.length - rows.length;
  return { ...loaded, rows, total: Math.max(0, loaded.total - gone), left: loaded.left + gone };
}
