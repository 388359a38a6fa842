/*
 * Reads the enabled task categories and turns them into the options of a choice, headed by the one
 * that sets no condition. The hook hands on the state of the read beside the options; the
 * conversion is a plain function that needs no React.
 */
import { noCondition } from '#web/features/market/marketQueries.ts';
import { rowsOf } from '#web/shared/api/answerReaders.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';

/** The categories that one can choose from. There is only "all" until they are read. */
export function useTaskCategories() {
  const read = (signal: AbortSignal) =>
    httpClient.get('/app-api/vizid/app/task/category/list-enabled', { signal }).then(taskCategoryOptions);
  const { data = [noCondition], ...state } = useLatestRead(read, [], { fallback: '类目读取失败' });
  return { options: data, ...state };
}

export function taskCategoryOptions(answer: unknown) {
  // A Map keeps the order of insertion, so this option stays first.
  const labels = new Map([[noCondition.value, noCondition.label]]);
  for (const row of rowsOf(answer)) {
    const code = text(row.categoryCode) || text(row.code);
    // The first row of a code wins: `a` named A and then `a` named B give one option, A. Without a
    // name the code is shown.
    if (!labels.has(code)) labels.set(code, text(row.categoryName) || text(row.name) || code);
  }
  return Array.from(labels, ([value, label]) => ({ value, label }));
}

/**
 * Anything but a string, even a number, counts as missing, so that the next choice after `||`
 * steps in.
 */
const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '');
