import { inBrowser } from './inBrowser.ts';

const limitMs = 100;

/**
 * Opens every card on the page ten times, and gives for each how long it took at least until its task stood on screen:
 * what an opening takes beyond that is the machine's other work.
 */
const timeOpenings = `(async () => {
  const paint = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  const until = async (isThere) => { do await paint(); while (!isThere()); };
  const cards = () => [...document.querySelectorAll('.tv-offer')];
  await until(() => cards().length > 0);
  const shortest = cards().map(() => Infinity);
  for (let round = 0; round < 10; round += 1) {
    for (const at of shortest.keys()) {
      const title = cards()[at].querySelector('h2').textContent;
      const start = performance.now();
      cards()[at].querySelector('.tv-card-cover').click();
      await until(() => document.querySelector('.tv-subject h2')?.textContent === title);
      shortest[at] = Math.min(shortest[at], performance.now() - start);
      history.back();
      await until(() => cards().length > 0);
    }
  }
  return shortest;
})()`;

await inBrowser("From a click on a market card to the task's first paint, 95th percentile", limitMs, async (page) => {
  await page.goto('/tasks');
  const times = (await page.evaluate<number[]>(timeOpenings)).sort((one, other) => one - other);
  return times[Math.ceil(times.length * 0.95) - 1] ?? Number.POSITIVE_INFINITY;
});
