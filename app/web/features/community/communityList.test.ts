import { expect, test } from 'vitest';
import { createCommunityList } from './communityList.ts';
import { communityHasMore, mergeCommunityRows, nextPages, noRows, readRowsPage } from './loadedRows.ts';

const rowsOf = readRowsPage((row) => ({ id: String(row.id ?? '') }));

/** A list of the service that others and the user change while it is read. */
function open(count: number) {
  const rows = Array.from({ length: count }, (_, place) => ({ id: String(place + 1) }));
  const faults: string[] = [];
  const list = createCommunityList({
    read: async (pageNo) => {
      const fault = faults.shift();
      if (fault) throw new Error(fault);
      return rowsOf({ list: rows.slice((pageNo - 1) * 20, pageNo * 20), total: String(rows.length) });
    },
    fallback: '读取失败',
  });
  const remove = (id: string) => {
    rows.splice(
      rows.findIndex((row) => row.id === id),
      1,
    );
    list.remove(id);
  };
  return { list, rows, faults, remove, shown: () => list.getState().loaded.rows.map(({ id }) => id) };
}

test('no row is missed when others before it were deleted', async () => {
  const { list, rows, remove, shown } = open(65);
  await list.refresh();
  await list.more();
  for (let id = 1; id <= 23; id += 1) remove(String(id));
  expect(list.getState().loaded).toMatchObject({ total: 42, hasMore: true });
  await list.more();
  await list.more();
  expect(shown()).toEqual(rows.map(({ id }) => id));
  expect(list.getState().loaded.hasMore).toBe(false);
});

test('however many rows have changed, no page before the first is asked for', () => {
  expect(nextPages({ ...noRows, pageNo: 1, left: 50 })).toEqual([1, 2]);
});

test('what is new above moves rows down, and each is shown once', async () => {
  const { list, rows, shown } = open(30);
  await list.refresh();
  rows.unshift({ id: '99' });
  await list.more();
  expect(shown()).toEqual(Array.from({ length: 30 }, (_, place) => String(place + 1)));
});

test('what cannot be read leaves the rows that are there, and an emptied page gives way to the next', async () => {
  const { list, faults, remove, shown } = open(25);
  await list.refresh();
  faults.push('服务繁忙');
  await list.more();
  expect([shown().length, list.getState().error]).toEqual([20, '服务繁忙']);
  for (const id of shown()) remove(id);
  await expect.poll(shown).toEqual(['21', '22', '23', '24', '25']);
  faults.push('服务繁忙');
  await list.refresh();
  expect([shown().length, list.getState().failed]).toEqual([5, 'first']);
  await list.again();
  expect([shown().length, list.getState().error]).toEqual([5, '']);
});

test('what others have changed comes in on all pages that are shown, and a failure to read it is no news', async () => {
  const { list, rows, faults, shown } = open(45);
  await list.refresh();
  await list.more();
  rows.splice(29, 1);
  await list.keepFresh();
  expect([shown().length, shown().includes('30'), list.getState().refreshes]).toEqual([40, false, 1]);
  faults.push('服务繁忙');
  await list.keepFresh();
  expect([shown().length, list.getState()]).toMatchObject([40, { reading: '', error: '' }]);
});

test('a reading that began before a deletion does not bring the row back', async () => {
  const { list, remove, shown } = open(3);
  await list.refresh();
  const older = list.refresh();
  remove('2');
  await older;
  await expect.poll(() => list.getState().reading).toBe('');
  expect(shown()).toEqual(['1', '3']);
});

const twenty = Array.from({ length: 20 }, (_, id) => ({ id }));
test.each([
  ['a full page without a total', { list: twenty }, 20, true],
  ['a full page that is all', { list: twenty, total: 20 }, 20, false],
  ['no total', { list: twenty, total: null }, 20, false],
  ['the service says so', { list: [], hasMore: true }, 3, true],
  ['a short page', { list: [{ id: 1 }], total: 90 }, 41, false],
])('more may come after %s', (_name, answer, count, expected) => {
  expect(communityHasMore(count, rowsOf(answer))).toBe(expected);
});

test('rows without an id are never taken for one another', () => {
  expect(mergeCommunityRows([{ id: '' }, { id: '1' }], [{ id: '' }, { id: '1' }])).toHaveLength(3);
});
