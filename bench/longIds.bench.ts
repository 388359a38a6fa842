import { chromium } from 'playwright-core';
import { build } from 'vite';
import { findChromium } from '#scripts/chromium.mjs';
import type * as longIds from '#web/shared/api/longIds.ts';
import { report } from './report.ts';

declare global {
  interface Window {
    readonly longIds: typeof longIds;
  }
}

const task = {
  title: '三十页产品手册译成英文并核对术语',
  summary: '手册共三十页，含规格表与安全说明。请按所附术语表翻译，保留版式，并把有疑问的译法列成清单，由我方工程师确认后定稿。',
  state: 'in_progress',
  budgetAmount: 1200.5,
  nodeCount: 4,
  tags: ['翻译', '技术文档', '英文'],
  publisherName: '林沐',
  publisherAvatarUrl: '/media/avatar/10086.png',
  remote: true,
  createTime: '2025-11-03 09:12:44',
  deadline: '2025-11-20 18:00:00',
  version: 4,
};

/** A list page's answer of 1.3 million characters. */
function taskRows(firstId: bigint): string {
  const rows = Array.from({ length: 3200 }, (_, at) => {
    const ids = `"taskId":${firstId + BigInt(at)},"publisherId":${firstId + BigInt(at % 90)},"conversationId":${firstId + BigInt(at * 3)}`;
    return `{${ids},${JSON.stringify(task).slice(1)}`;
  });
  return `{"code":0,"data":{"list":[${rows.join()}],"total":${rows.length}}}`;
}

const lib = { entry: 'app/web/shared/api/longIds.ts', name: 'longIds', formats: ['iife' as const] };
const [bundle] = [await build({ configFile: false, logLevel: 'warn', build: { write: false, lib } })].flat();
if (!bundle || !('output' in bundle)) throw new Error('Nothing was built');

const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage();
await page.addScriptTag({ content: bundle.output[0].code });

for (const { name, limit, text } of [
  { name: 'Parsing rows with 19-digit ids, against plain JSON', limit: 2, text: taskRows(1_957_342_881_540_210_689n) },
  { name: 'Parsing rows with short ids, against plain JSON', limit: 1.2, text: taskRows(10_086n) },
]) {
  const [time = 0, reference = 0] = await page.evaluate((json) => {
    const parsers = [window.longIds.parseJsonKeepingLongIds, JSON.parse];
    const shortest = parsers.map(() => Number.POSITIVE_INFINITY);
    for (let round = 0; round < 60; round += 1) {
      for (const [at, parse] of parsers.entries()) {
        const start = performance.now();
        // The page's clock counts tenths of a millisecond, and one parsing takes ten of them.
        for (let again = 0; again < 5; again += 1) parse(json);
        shortest[at] = Math.min(shortest[at] ?? 0, performance.now() - start);
      }
    }
    return shortest;
  }, text);
  report(name, time / reference, limit);
}
await browser.close();
