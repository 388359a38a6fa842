import type { Page } from 'playwright-core';
import { inBrowser } from './inBrowser.ts';
import { report } from './report.ts';

/** What the browser's own tools call a slow 4G line: the time to each answer, and how many bytes a second go each way. */
const slowLine = { offline: false, latency: 562.5, downloadThroughput: 180_000, uploadThroughput: 84_375 };

/** Somebody who is signed in opens the messages in a browser that has nothing of the client yet, and waits for the first one. */
await inBrowser('First visit to the messages on a slow line', 6, visit, { unit: 's' });

async function visit(used: Page): Promise<number> {
  const storageState = await used.context().storageState();
  await used.close();
  const context = await used.context().browser()?.newContext({ storageState, viewport: used.viewportSize() });
  if (!context) throw new Error('The page has no browser of its own');
  const page = await context.newPage();
  const line = await context.newCDPSession(page);
  await line.send('Network.emulateNetworkConditions', slowLine);
  let files = 0;
  page.on('requestfinished', (request) => {
    if (new URL(request.url()).pathname.startsWith('/assets/')) files += 1;
  });
  const start = performance.now();
  await page.goto(new URL('/messages', used.url()).href, { waitUntil: 'commit' });
  await page.locator('[role=log] [data-seq]').first().waitFor();
  const seconds = (performance.now() - start) / 1000;
  report('What it loads until then', files, 16, 'files');
  return seconds;
}
