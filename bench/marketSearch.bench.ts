import { inBrowser } from './inBrowser.ts';

const cards = 200;
const text = '跨境电商独立站商品文案整理与翻译';

/** Two frames of a screen that shows 60 a second, and the rounding of its clock. */
const limitMs = 34;

await inBrowser(`The longest frame while one types above ${cards} market cards`, limitMs, async (page) => {
  await page.route('**/pool/task/page?**', async (route) => {
    const { data, ...envelope } = await (await route.fetch()).json();
    const list = Array.from({ length: cards }, (_, index) => ({ ...data.list[index % data.list.length], taskId: index + 1 }));
    await route.fulfill({ json: { ...envelope, data: { list, total: cards } } });
  });
  await page.goto('/tasks');
  await page
    .getByRole('article')
    .nth(cards - 1)
    .waitFor();

  // The machine does other things too: the quietest of ten rounds tells what the page takes.
  let shortest = Number.POSITIVE_INFINITY;
  for (let round = 0; round < 10; round += 1) {
    await page.getByRole('searchbox').fill('');
    const frames = await page.evaluateHandle<number[]>(`(() => {
      const times = [];
      const note = (time) => requestAnimationFrame(note, times.push(time));
      requestAnimationFrame(note);
      return times;
    })()`);
    await page.getByRole('searchbox').pressSequentially(text, { delay: 40 });
    const longest = await frames.evaluate((times) => Math.max(...times.slice(1).map((time, index) => time - (times[index] ?? 0))));
    shortest = Math.min(shortest, longest);
  }
  return shortest;
});
