import { allPages, goTo } from './allPages.ts';
import { inBrowser } from './inBrowser.ts';

/** How often each change is made. What one takes beyond its quickest time is the machine's other work. */
const rounds = 6;

/**
 * Goes through the pages in three orders, again and again, and gives how long each change took at least
 * until the new page was painted. Its records may come from the service a moment later.
 */
const timeChanges = (pages: readonly string[]) => `(async () => {
  const goTo = ${goTo};
  const pages = ${JSON.stringify(pages)};
  const orders = [1, 2, 3].map(() => pages.toSorted(() => Math.random() - 0.5));
  const shortest = new Map();
  let from = '';
  for (let round = 0; round < ${rounds}; round += 1) {
    for (const to of orders.flat()) {
      const start = performance.now();
      await goTo(to);
      const change = from + ' ' + to;
      shortest.set(change, Math.min(shortest.get(change) ?? Infinity, performance.now() - start));
      from = to;
    }
  }
  return [...shortest.values()];
})()`;

await inBrowser('A change of page, 95th percentile', 50, async (page, service) => {
  await page.getByRole('heading', { name: '工作台' }).waitFor();
  const times = (await page.evaluate<number[]>(timeChanges(allPages(service)))).sort((a, b) => a - b);
  return times[Math.floor(times.length * 0.95)] ?? Number.POSITIVE_INFINITY;
});
