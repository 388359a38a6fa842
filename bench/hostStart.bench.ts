/**
 * How long the client needs to its first page, against a program of two lines that starts the same browser with the same page. Both run on
 * Node.js, whose own start takes a fifth of a quick browser's.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { appendFile, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { bundleHost } from '#app/bundle.ts';
import { quietArguments } from '#app/chromium/browser.ts';
import { openLocalService } from '#local-service/server.ts';
import { report } from './report.ts';

const rounds = 7;

const folder = await mkdtemp(join(tmpdir(), 'telvaro-'));
const dist = join(folder, 'dist');
const webFiles = join(dist, 'web');
process.env.NODE_ENV = 'production';
await build({ logLevel: 'warn', build: { outDir: webFiles } });
// The page tells the service when it has been drawn.
await appendFile(join(webFiles, 'index.html'), '<script type="module" src="/assets/drawn.js"></script>');
await writeFile(join(webFiles, 'assets/drawn.js'), `requestAnimationFrame(() => fetch('/app-api/drawn'))`);
await bundleHost(dist);
const service = await openLocalService({ webFiles });

async function timeToFirstPage(start: (profile: string) => ChildProcess): Promise<number> {
  const profile = await mkdtemp(join(folder, 'profile-'));
  const { struck: drawn } = service.control.next({ path: '/drawn' }, {});
  const started = performance.now();
  const client = start(profile);
  await drawn;
  const time = performance.now() - started;
  const ended = once(client, 'exit');
  client.kill();
  await ended;
  return time;
}

const { CHROMIUM = 'chromium', DISPLAY } = process.env;
const browserArguments = ['--window-size=1440,960', ...(DISPLAY ? [] : ['--headless=new'])];
const startAlone = `const browser = require('node:child_process').spawn(process.argv[1], process.argv.slice(2), { stdio: 'ignore' });
process.once('SIGTERM', () => browser.kill()); browser.once('exit', () => process.exit());`;
const startBrowser = (profile: string) => {
  const options = [`--app=${service.url}/messages`, `--user-data-dir=${profile}`, '--no-sandbox', ...quietArguments, ...browserArguments];
  return spawn(process.execPath, ['-e', startAlone, '--', CHROMIUM, ...options], { stdio: 'ignore' });
};
const startHost = (profile: string) =>
  spawn(process.execPath, [join(dist, 'chromium.js')], {
    env: {
      ...process.env,
      TELVARO_DIST: dist,
      TELVARO_SERVICE: service.url,
      TELVARO_USER_DATA: profile,
      TELVARO_CHROMIUM_ARGUMENTS: browserArguments.join(' '),
    },
    stdio: 'ignore',
  });

let [shortest, shortestReference] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
for (let round = 0; round < rounds; round += 1) {
  shortestReference = Math.min(shortestReference, await timeToFirstPage(startBrowser));
  shortest = Math.min(shortest, await timeToFirstPage(startHost));
}
await service.close();
await rm(folder, { recursive: true });
report('From the start to the first page, against the browser without a host', shortest / shortestReference, 1.4);
