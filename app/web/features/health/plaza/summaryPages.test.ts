import { expect, test } from 'vitest';
import { toPlazaSummary } from '#web/features/health/healthRecords.ts';
import { firstSummaries, withNextPage } from './summaryPages.ts';

const page = (ids: readonly number[], total: number) => ({ list: ids.map((summaryId) => toPlazaSummary({ summaryId })), total });

test('the next page adds what is new, and an empty one ends the list', () => {
  const first = firstSummaries(page([5, 4], 4));
  const second = withNextPage(first, page([4, 3], 5));
  expect(second.rows.map(({ summaryId }) => summaryId)).toEqual(['5', '4', '3']);
  expect([first.hasMore, second.hasMore, second.pageNo]).toEqual([true, true, 2]);
  expect(withNextPage(second, page([], 5)).hasMore).toBe(false);
  expect(firstSummaries(page([5, 4], 2)).hasMore).toBe(false);
});
