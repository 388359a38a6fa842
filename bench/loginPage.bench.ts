import { execSync } from 'node:child_process';
import { setTimeout } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import { openLocalService } from '#local-service/server.ts';
import { findChromium } from '#scripts/chromium.mjs';
import { report } from './report.ts';

const rounds = 30;

/** The first thing that anybody sees, in a browser that has never seen it, against a page that has only React and the router. */
const emptyPage = '.run/emptyPage';
for (const command of ['npx vite build', `npx vite build bench/emptyPage --outDir ../../${emptyPage} --emptyOutDir`]) {
  execSync(`${command} --logLevel error`, { stdio: 'inherit', env: { ...process.env, NODE_ENV: 'production' } });
}

const client = await openLocalService({ webFiles: 'dist/web' });
const empty = await openLocalService({ webFiles: emptyPage });
const browser = await chromium.launch({ executablePath: findChromium() });

/** The page is left alone until it is there: whoever asks it something meanwhile slows it down. */
async function firstPaint(address: string): Promise<number> {
  const context = await browser.newContext();
  const page = await context.newPage();
  await page.goto(address);
  await setTimeout(500);
  const time = await page.evaluate<number>("performance.getEntriesByName('first-contentful-paint')[0].startTime");
  await context.close();
  return time;
}

let [shortest, shortestReference] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
for (let round = 0; round < rounds; round += 1) {
  shortestReference = Math.min(shortestReference, await firstPaint(`${empty.url}/login`));
  shortest = Math.min(shortest, await firstPaint(`${client.url}/login`));
}
await Promise.all([browser.close(), client.close(), empty.close()]);
report('First paint of the login page, against an empty page', shortest / shortestReference, 1.3);
