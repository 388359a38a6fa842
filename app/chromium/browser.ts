/** Starts Chromium with a profile of its own and one window without tabs and address bar. */
import { spawn } from 'node:child_process';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable, Writable } from 'node:stream';
import type { WindowOptions } from '#app/window-host.ts';
import { type DevToolsPipe, openDevTools } from './devtools.ts';
import type { ServiceFront } from './service-front.ts';

export interface BrowserSettings {
  readonly executable: string;
  readonly profile: string;
  /** Stands in for the host of the pages. */
  readonly front?: ServiceFront;
  readonly browserArguments: readonly string[];
}

export interface Browser {
  readonly tools: DevToolsPipe;
  readonly processId: number;
  /** Settles when the process has ended, whoever ended it. */
  readonly ended: Promise<void>;
  kill(): void;
}

/** Keep a browser's own business out of the client. */
export const quietArguments: readonly string[] = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  // Hides the bar that warns of the other arguments.
  '--test-type',
];

/** What a browser offers and a desktop client doesn't. */
const preferences = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  intl: { accept_languages: 'zh-CN,zh' },
  browser: { custom_chrome_frame: false },
};

export async function startBrowser(
  { executable, profile, front, browserArguments }: BrowserSettings,
  url: string,
  { bounds, neverShown }: WindowOptions,
): Promise<Browser> {
  await writePreferences(join(profile, 'Default'));
  const { hostname } = new URL(url);
  const browser = spawn(
    executable,
    [
      `--app=${url}`,
      `--user-data-dir=${profile}`,
      `--window-size=${bounds.width},${bounds.height}`,
      ...('x' in bounds ? [`--window-position=${bounds.x},${bounds.y}`] : []),
      ...(neverShown ? ['--headless=new'] : []),
      // Chromium has no sandbox for root.
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      // The protocol runs over pipes, which no other program can open, and which end Chromium when the host is gone.
      '--remote-debugging-pipe',
      ...quietArguments,
      ...(front
        ? [`--host-resolver-rules=MAP ${hostname} 127.0.0.1:${front.port}`, `--ignore-certificate-errors-spki-list=${front.fingerprint}`]
        : []),
      ...browserArguments,
    ],
    {
      // Ctrl-C in a terminal is for the host.
      detached: true,
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      env: { ...process.env, LANGUAGE: 'zh_CN', no_proxy: [process.env.no_proxy, hostname].join() },
    },
  );
  const ended = new Promise<void>((end) => browser.once('exit', () => end()));
  await new Promise<void>((started, failed) => {
    browser.once('spawn', started);
    browser.once('error', (error) => failed(new Error(`Chromium can't be started: ${error.message}`)));
  });
  const [, , , output, input] = browser.stdio;
  if (!(output instanceof Writable && input instanceof Readable)) throw new Error('Chromium has no pipes for the DevTools protocol');
  return { tools: openDevTools(output, input), processId: browser.pid ?? 0, ended, kill: () => browser.kill() };
}

async function writePreferences(folder: string): Promise<void> {
  const file = join(folder, 'Preferences');
  const saved = await readFile(file, 'utf8')
    .then(JSON.parse)
    .catch(() => ({}));
  await mkdir(folder, { recursive: true });
  await writeFile(file, JSON.stringify({ ...saved, ...preferences, browser: { ...saved.browser, ...preferences.browser } }));
}
