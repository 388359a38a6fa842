import { mkdir, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { inspect } from 'node:util';
import type { Browser, BrowserContext, Page } from 'playwright-core';
import type { RunnerTestCase } from 'vitest';
import type { User } from '#local-service/core/users.ts';
import type { LocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';
import { sessionKeys } from '#web/shared/session/sessionStore.ts';
import { watchFocus } from './watchFocus.ts';
import { watchIds } from './watchIds.ts';

interface Profile {
  /** Opens a page of the window app in a window of its own. */
  openWindow(path?: string): Promise<Page>;
}

/** A window without a desktop host looks for a connector at its usual place, and the console says that none is there. */
const noConnector = /ERR_CONNECTION_REFUSED.*127\.0\.0\.1:5188/;

/** The browser profiles of one journey, and all that their pages and consoles said. */
export function createProfiles(browser: Browser, service: LocalService) {
  const contexts: BrowserContext[] = [];
  const messages: { readonly text: string; readonly isError: boolean }[] = [];
  const allowed = [noConnector];

  async function openContext(user: User | undefined) {
    const context = await browser.newContext({
      storageState: user && (await signedInStorage(service, user)),
      baseURL: service.url,
      locale: 'zh-CN',
      timezoneId: 'Asia/Shanghai',
      viewport: { width: 1440, height: 900 },
    });
    // A busy machine is slow, not wrong.
    context.setDefaultTimeout(30_000);
    await context.addInitScript(watchFocus);
    await context.addInitScript(watchIds);
    context.on('console', (message) => {
      const text = `${message.type()}: ${message.text()} (${message.location().url})`;
      messages.push({ text, isError: message.type() === 'error' });
    });
    context.on('weberror', (event) => messages.push({ text: `uncaught: ${event.error().stack}`, isError: true }));
    context.on('page', (page) => page.on('crash', () => messages.push({ text: `crashed: ${page.url()}`, isError: true })));
    contexts.push(context);
    return context;
  }

  async function saveRecord(folder: string) {
    await mkdir(folder, { recursive: true });
    const pages = contexts.flatMap((context) => context.pages());
    // A page that hangs has no picture; the rest is saved all the same.
    await Promise.allSettled([
      ...pages.map((page, at) => page.screenshot({ path: join(folder, `window-${at + 1}.png`) })),
      writeFile(join(folder, 'console.txt'), messages.map(({ text }) => text).join('\n')),
      writeFile(join(folder, 'requests.txt'), inspect(service.control.requests(), { depth: null, maxArrayLength: null })),
    ]);
  }

  return {
    openProfile(user?: User): Profile {
      let context: Promise<BrowserContext> | undefined;
      return {
        async openWindow(path = '/') {
          context ??= openContext(user);
          const page = await (await context).newPage();
          await page.goto(path);
          return page;
        },
      };
    },

    allowError: (text: RegExp) => void allowed.push(text),

    /** Ends the journey: it fails on errors that it did not allow, and a failed one leaves its record. */
    async close({ name, file, result }: RunnerTestCase) {
      const errors = messages.filter(({ text, isError }) => isError && !allowed.some((pattern) => pattern.test(text)));
      const failed = result?.state === 'fail' || errors.length > 0;
      const folder = join('.run/journeys', basename(file.name, '.journey.ts'), name.replace(/[^\p{L}\p{N}]+/gu, '-'));
      if (failed) await saveRecord(folder);
      await Promise.all(contexts.map((context) => context.close()));
      if (failed) throw withoutStack([...errors.map(({ text }) => text), `Screenshots, console and requests: ${folder}`].join('\n'));
    },
  };
}

/** The place in the harness where an error was noticed says nothing about its cause. */
const withoutStack = (message: string) => Object.assign(new Error(message), { stack: '' });

/** What the window app finds in the storage of a browser in which the user has signed in before. */
async function signedInStorage(service: LocalService, user: User) {
  const { accessToken, refreshToken } = await signIn(service, user);
  const session = { accessToken, refreshToken, userId: String(user.id), generation: 'journey' };
  const localStorage = Object.entries(session).map(([key, value]) => ({ name: sessionKeys[key as keyof typeof session], value }));
  return { cookies: [], origins: [{ origin: service.url, localStorage }] };
}
