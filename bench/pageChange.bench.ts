import { inBrowser } from './inBrowser.ts';

/**
 * Goes from each section to each other, ten times, and gives how long it took at least until the page was painted:
 * what a change takes beyond that is the machine's other work.
 */
const timeChanges = `(async () => {
  const paint = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  const sections = () => [...document.querySelectorAll('.tv-sidebar > button:not(.tv-account)')];
  const shortest = new Map();
  for (let round = 0; round < 10; round += 1) {
    for (let step = 1; step < sections().length; step += 1) {
      for (const _ of sections()) {
        const from = sections().findIndex((section) => section.matches('[aria-current]'));
        const target = sections()[(from + step) % sections().length];
        const title = target.textContent;
        const start = performance.now();
        target.click();
        do await paint(); while (document.querySelector('h1').textContent !== title || document.querySelector('.loading-view'));
        const change = from + title;
        shortest.set(change, Math.min(shortest.get(change) ?? Infinity, performance.now() - start));
      }
    }
  }
  return [...shortest.values()];
})()`;

await inBrowser('A change of page, 95th percentile', 50, async (page) => {
  await page.getByRole('heading', { name: '工作台' }).waitFor();
  const times = (await page.evaluate<number[]>(timeChanges)).sort((a, b) => a - b);
  return times[Math.floor(times.length * 0.95)] ?? Number.POSITIVE_INFINITY;
});
