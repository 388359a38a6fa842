import { useState } from 'react';
import type { PlazaSummary } from '#web/features/health/healthRecords.ts';
import type { Page } from '#web/shared/api/answerReaders.ts';
import { runOperation } from '#web/shared/commands/runOperation.ts';

export type SummaryPage = Page<PlazaSummary>;

export interface LoadedSummaries {
  /** What was read with the page. When that is read again, the further pages are no longer its own. */
  readonly first: SummaryPage;
  readonly rows: readonly PlazaSummary[];
  readonly pageNo: number;
  readonly hasMore: boolean;
}

export const firstSummaries = (first: SummaryPage): LoadedSummaries => ({
  first,
  rows: first.list,
  pageNo: 1,
  hasMore: first.list.length < first.total,
});

/** What others publish meanwhile moves the rows down, so that some come twice. */
export function withNextPage({ first, rows, pageNo }: LoadedSummaries, { list, total }: SummaryPage): LoadedSummaries {
  const known = new Set(rows.map(({ summaryId }) => summaryId));
  const all = [...rows, ...list.filter(({ summaryId }) => !known.has(summaryId))];
  return { first, rows: all, pageNo: pageNo + 1, hasMore: list.length > 0 && all.length < total };
}

/** A list whose further pages are read when its reader asks for them. */
export function useSummaryPages(first: SummaryPage, readPage: (pageNo: number) => Promise<SummaryPage>) {
  const [loaded, setLoaded] = useState(() => firstSummaries(first));
  const [isReading, setReading] = useState(false);
  const [error, setError] = useState('');
  const shown = loaded.first === first ? loaded : firstSummaries(first);
  const readMore = () =>
    runOperation(async () => setLoaded(withNextPage(shown, await readPage(shown.pageNo + 1))), {
      setRunning: setReading,
      setError,
      fallback: '下一页读取失败',
    });
  return { ...shown, isReading, error, readMore };
}
