import { fileURLToPath } from 'node:url';
import { chromium, type Page } from 'playwright-core';
import { build } from 'vite';
import { demoUsers } from '#local-service/demoUsers.ts';
import { openLocalService } from '#local-service/server.ts';
import { findChromium } from '#scripts/chromium.mjs';
import { createProfiles } from '../journeys/harness/profiles.ts';

/** Builds the window app and lets `measure` have it in a browser, signed in. Prints what it gives, and fails beyond the limit. */
export async function inBrowser(name: string, limitMs: number, measure: (page: Page) => Promise<number>): Promise<void> {
  process.env.NODE_ENV = 'production';
  await build({ logLevel: 'warn' });
  const service = await openLocalService({ webFiles: fileURLToPath(new URL('../dist/web/', import.meta.url)) });
  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    const { openWindow } = createProfiles(browser, service).openProfile(demoUsers.linMu);
    const time = await measure(await openWindow('/messages'));
    console.log(`${name}: ${time.toFixed()} ms, limit ${limitMs}: ${time <= limitMs ? 'ok' : 'too slow'}`);
    if (time > limitMs) process.exitCode = 1;
  } finally {
    await browser.close();
    await service.close();
  }
}
