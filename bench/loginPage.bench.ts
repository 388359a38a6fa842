import { execSync } from 'node:child_process';
import { chromium } from 'playwright-core';
import { openLocalService } from '#local-service/server.ts';
import { findChromium } from '#scripts/chromium.mjs';
import { report } from './report.ts';

const rounds = 30;

/** The first page that anybody sees, in a browser that has never seen it, against one that has only React and the router. */
const emptyPage = '.run/emptyPage';
for (const command of ['npx vite build', `npx vite build bench/emptyPage --outDir ../../${emptyPage} --emptyOutDir`]) {
  execSync(`${command} --logLevel error`, { stdio: 'inherit', env: { ...process.env, NODE_ENV: 'production' } });
}

const client = await openLocalService({ webFiles: 'dist/web' });
const empty = await openLocalService({ webFiles: emptyPage });
const browser = await chromium.launch({ executablePath: findChromium() });

/** Tells when the heading has been painted: what stands on the page before it is only a placeholder. */
const noteHeading = `
  const look = () => {
    const heading = document.querySelector('h1');
    requestAnimationFrame(heading ? () => { window.headingPainted = performance.now(); } : look);
  };
  look();`;

async function firstPaint(address: string): Promise<number> {
  const context = await browser.newContext();
  const page = await context.newPage();
  await page.addInitScript(noteHeading);
  await page.goto(address);
  const time = await page.waitForFunction('window.headingPainted');
  const painted = Number(await time.jsonValue());
  await context.close();
  return painted;
}

let [shortest, shortestReference] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
for (let round = 0; round < rounds; round += 1) {
  shortestReference = Math.min(shortestReference, await firstPaint(`${empty.url}/login`));
  shortest = Math.min(shortest, await firstPaint(`${client.url}/login`));
}
await Promise.all([browser.close(), client.close(), empty.close()]);
report('First paint of the login page, against an empty page', shortest / shortestReference, 1.3);
