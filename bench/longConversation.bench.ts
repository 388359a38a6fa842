import { chromium, type Page } from 'playwright-core';
import { demoUsers } from '#local-service/demoUsers.ts';
import { openLocalService } from '#local-service/server.ts';
import { findChromium } from '#scripts/chromium.mjs';
import buildWindowApp from '../journeys/harness/setup.ts';

interface TraceEvent {
  readonly name: string;
  readonly pid: number;
  readonly tid: number;
  /** Microseconds for which the thread itself worked. */
  readonly tdur?: number;
  readonly args?: { readonly name?: string };
}

const { linMu, chenYu } = demoUsers;
const limitMs = 50;
/** A busy machine slows one round or another. The quickest counts. */
const rounds = 3;

buildWindowApp();
const service = await openLocalService({ webFiles: 'dist/web' });
const conversation = service.control.im.direct(linMu.id, chenYu.id);
service.control.im.fill(linMu.id, conversation, 20_000);
const browser = await chromium.launch({ executablePath: findChromium() });

const longest = new Map<string, number>();
for (let round = 0; round < rounds; round += 1) {
  for (const [name, ms] of await visitConversation()) longest.set(name, Math.min(ms, longest.get(name) ?? ms));
}
for (const [name, ms] of longest) {
  console.log(`${name}: no frame above ${ms.toFixed(0)} ms, limit ${limitMs}: ${ms <= limitMs ? 'ok' : 'too slow'}`);
  if (ms > limitMs) process.exitCode = 1;
}
await browser.close();
await service.close();

async function visitConversation(): Promise<[name: string, longestFrameMs: number][]> {
  const page = await browser.newPage({ baseURL: service.url, viewport: { width: 1440, height: 900 } });
  await page.goto('/login');
  await page.getByLabel('手机号').fill(linMu.mobile);
  await page.getByLabel('密码').fill(linMu.password);
  await page.getByRole('button', { name: '登录' }).click();
  const messages = page.getByRole('log').getByRole('article');
  await messages.last().waitFor();

  const opening = await longestFrame(page, async () => {
    await page.getByRole('button', { name: /^陈屿/ }).click();
    await messages.last().waitFor();
  });
  const scrolling = await longestFrame(page, async () => {
    await page.mouse.move(720, 400);
    for (let turn = 0; turn < 200; turn += 1) {
      await page.mouse.wheel(0, -400);
      await page.waitForTimeout(10);
    }
  });
  const receiving = await longestFrame(page, async () => {
    service.control.im.say(chenYu.id, conversation, '样稿好了');
    await page.getByText('1 条新消息').waitFor();
  });
  await page.close();
  return [
    ['Opening a conversation of 20,000 messages', opening],
    ['Scrolling back in it', scrolling],
    ['Taking a new message meanwhile', receiving],
  ];
}

/** The longest time for which the page worked without a chance to draw. */
async function longestFrame(page: Page, story: () => Promise<void>): Promise<number> {
  await page.waitForTimeout(1_000);
  await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] });
  await story();
  await page.waitForTimeout(500);
  const { traceEvents }: { traceEvents: readonly TraceEvent[] } = JSON.parse(String(await browser.stopTracing()));
  const threads = traceEvents.filter(({ name, args }) => name === 'thread_name' && args?.name === 'CrRendererMain');
  const isOfPage = ({ pid, tid }: TraceEvent) => threads.some((thread) => thread.pid === pid && thread.tid === tid);
  const tasks = traceEvents.filter((event) => event.name === 'RunTask' && isOfPage(event));
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1_000;
}
