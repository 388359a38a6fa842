import { execSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import { brotliCompressSync } from 'node:zlib';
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
  let time = 0;
  while (!time) {
    await setTimeout(500);
    time = await page.evaluate<number>("performance.getEntriesByName('first-contentful-paint')[0]?.startTime ?? 0");
  }
  await context.close();
  return time;
}

/** Neither a lucky load nor those that the machine's other work has held up. */
const lowerQuartile = (times: readonly number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 4)] ?? Number.NaN;

/** All that the document asks for by itself, as a service sends it. */
function compressedSize(): number {
  const page = readFileSync('dist/web/index.html', 'utf8');
  const files = [...page.matchAll(/(?:src|href)="(\/assets\/[^"]+\.(?:js|css))"/g)].map(([, path]) => readFileSync(`dist/web${path}`));
  return [Buffer.from(page), ...files].reduce((size, file) => size + brotliCompressSync(file).length, 0) / 1000;
}

const times: number[] = [];
const referenceTimes: number[] = [];
for (let round = 0; round < rounds; round += 1) {
  referenceTimes.push(await firstPaint(`${empty.url}/login`));
  times.push(await firstPaint(`${client.url}/login`));
}
await Promise.all([browser.close(), client.close(), empty.close()]);
report('First paint of the login page, against an empty page', lowerQuartile(times) / lowerQuartile(referenceTimes), 1.1);
report('What the login page loads', compressedSize(), 130, 'kB');
