import type { Page } from 'playwright-core';
import { demoUsers } from '#local-service/demoUsers.ts';
import { signIn } from '#local-service/testClient.ts';
import { sessionKeys, sessionSavedEvent } from '#web/shared/session/sessionStore.ts';
import { allPages, goTo } from './allPages.ts';
import { inBrowser } from './inBrowser.ts';

const accountChanges = 100;
const pagesForEach = 10;

/** The browser's compilers keep some megabytes more, the longer a page is used, and stop by themselves. They would hide what the client keeps. */
const withoutMachineCode = '--js-flags=--no-sparkplug --no-maglev --no-opt';

/** Another account takes the window, as it does when somebody signs in beside it, and goes through the pages. */
const takeWindow = (storage: Readonly<Record<string, string>>, pages: readonly string[]) => `(async () => {
  const goTo = ${goTo};
  Object.assign(localStorage, ${JSON.stringify(storage)});
  dispatchEvent(new Event('${sessionSavedEvent}'));
  for (const address of ${JSON.stringify([...pages, '/messages'])}) await goTo(address);
})()`;

/** In MB, without what is only waiting to be collected. */
async function heldMemory(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return usedSize / 1e6;
}

await inBrowser(
  `What stays in memory after ${accountChanges} changes of account and ${accountChanges * pagesForEach} of page`,
  3,
  async (page, service) => {
    const accounts = await Promise.all(
      [demoUsers.chenYu, demoUsers.linMu].map(async (user) => {
        const { accessToken, refreshToken } = await signIn(service, user);
        return { [sessionKeys.accessToken]: accessToken, [sessionKeys.refreshToken]: refreshToken, [sessionKeys.userId]: String(user.id) };
      }),
    );
    const pages = allPages(service);
    const changeAccount = (change: number, visited: readonly string[]) =>
      page.evaluate(takeWindow({ ...accounts[change % 2], [sessionKeys.generation]: `change ${change}` }, visited));

    // The code of all pages comes first, and stays.
    for (const change of [0, 1]) await changeAccount(change, pages);
    const start = await heldMemory(page);
    for (let change = 0; change < accountChanges; change += 1) {
      const first = change * pagesForEach;
      await changeAccount(
        change,
        Array.from({ length: pagesForEach }, (_, step) => pages[(first + step) % pages.length] ?? ''),
      );
    }
    return (await heldMemory(page)) - start;
  },
  { unit: 'MB', browserArguments: [withoutMachineCode] },
);
