import { fileURLToPath } from 'node:url';
import { chromium, type Page } from 'playwright-core';
import { build } from 'vite';
import { demoUsers } from '#local-service/demoUsers.ts';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { findChromium } from '#scripts/chromium.mjs';
import { createProfiles } from '../journeys/harness/profiles.ts';
import { report } from './report.ts';

/** Builds the window app and lets `measure` have it in a browser, signed in. Prints what it gives, and fails beyond the limit. */
export async function inBrowser(
  name: string,
  limit: number,
  measure: (page: Page, service: LocalService) => Promise<number>,
  { unit = 'ms', browserArguments = [] }: { readonly unit?: string; readonly browserArguments?: string[] } = {},
): Promise<void> {
  process.env.NODE_ENV = 'production';
  await build({ logLevel: 'warn' });
  const service = await openLocalService({ webFiles: fileURLToPath(new URL('../dist/web/', import.meta.url)) });
  const browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
  try {
    const { openWindow } = createProfiles(browser, service).openProfile(demoUsers.linMu);
    const result = await measure(await openWindow('/messages'), service);
    report(name, result, limit, unit);
  } finally {
    await browser.close();
    await service.close();
  }
}
