import { asRecord, type Row, readPage, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { type LatestRead, useLatestRead } from '#web/shared/async/latestRequest.ts';

export const marketPageSize = 6;

/** What is asked of the service. A field without a value is left out of the address. */
export interface MarketListQuery {
  readonly path: string;
  readonly params: Readonly<Record<string, string | number | undefined>>;
}

export interface MarketListState<Card> extends Pick<LatestRead<unknown>, 'isReading' | 'error' | 'refresh'> {
  readonly rows: readonly Card[];
  /** The length of the whole list; 0 until it is known. */
  readonly total: number;
  /** How many rows each group has, in a list that has groups. */
  readonly counts: Row | undefined;
}

/** One page of a market's list. Its rows are only ever those of this query and of the account that now holds the window. */
export function useMarketList<Card>({ path, params }: MarketListQuery, toCard: (row: Row) => Card): MarketListState<Card> {
  // Another group of the list has the same counts, and another page the same length, too: they stay while it is read.
  const list = JSON.stringify([path, params.keyword]);
  const group = JSON.stringify([path, { ...params, pageNo: undefined }]);
  const read = async (signal: AbortSignal) => {
    const answer = await httpClient.get(`/app-api/vizid/app${path}`, { params: { ...params, pageSize: marketPageSize }, signal });
    const { list: rows, total } = readPage(toCard)(answer);
    return { rows, total, group, list, counts: asRecord(recordOrEmpty(answer).counts) };
  };
  const { data, ...state } = useLatestRead(read, [path, JSON.stringify(params)], { fallback: '读取失败', keepOld: true });
  const rows = !data || state.isReading || state.error ? [] : data.rows;
  return { ...state, rows, total: data?.group === group ? data.total : 0, counts: data?.list === list ? data.counts : undefined };
}
