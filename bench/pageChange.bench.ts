import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { build } from 'vite';
import { demoUsers } from '#local-service/demoUsers.ts';
import { openLocalService } from '#local-service/server.ts';
import { findChromium } from '#scripts/chromium.mjs';
import { openSignedIn } from '../journeys/harness/openSignedIn.ts';
import { createProfiles } from '../journeys/harness/profiles.ts';

const limitMs = 50;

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

process.env.NODE_ENV = 'production';
await build({ logLevel: 'warn' });
const service = await openLocalService({ webFiles: fileURLToPath(new URL('../dist/web/', import.meta.url)) });
const browser = await chromium.launch({ executablePath: findChromium() });
try {
  const { openWindow } = createProfiles(browser, service).openProfile();
  const page = await openSignedIn({ service, openWindow }, demoUsers.linMu, '/messages');
  await page.getByRole('heading', { name: '工作台' }).waitFor();
  const times = (await page.evaluate<number[]>(timeChanges)).sort((a, b) => a - b);
  const slow = times[Math.floor(times.length * 0.95)] ?? Number.POSITIVE_INFINITY;
  console.log(`A change of page, 95th percentile: ${slow.toFixed()} ms, limit ${limitMs}: ${slow <= limitMs ? 'ok' : 'too slow'}`);
  if (slow > limitMs) process.exitCode = 1;
} finally {
  await browser.close();
  await service.close();
}
