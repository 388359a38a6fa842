/** Starts the client on Linux. What a packaged client knows by itself is told by the environment here. */
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { startHost } from '#app/main.ts';
import { createChromiumHost } from './host.ts';

const {
  CHROMIUM = 'chromium',
  /** Where the service runs: "http://127.0.0.1:4600". */
  TELVARO_SERVICE,
  /** Holds the window's state and the browser's profile. */
  TELVARO_USER_DATA = '.run/user-data',
  /** The folder with the built pages in `web` and the connector in `connector`. */
  TELVARO_DIST = 'dist',
  /** The system that the client reports: "windows" or "macos". */
  TELVARO_SYSTEM,
  TELVARO_PACKAGED,
  /** More arguments for Chromium, separated by blanks. */
  TELVARO_CHROMIUM_ARGUMENTS,
  TELVARO_STARTER_TRAY,
} = process.env;

const dist = resolve(TELVARO_DIST);
const manifest = JSON.parse(readFileSync('package.json', 'utf8'));

await startHost(
  createChromiumHost({
    system: TELVARO_SYSTEM === 'macos' ? 'macos' : 'windows',
    packaged: TELVARO_PACKAGED === '1',
    version: manifest.version,
    commandLine: process.argv.slice(2),
    folders: { host: dist, resources: dist },
    userData: resolve(TELVARO_USER_DATA),
    executable: CHROMIUM,
    browserArguments: TELVARO_CHROMIUM_ARGUMENTS?.split(' ') ?? [],
    service: TELVARO_SERVICE ? new URL(TELVARO_SERVICE) : undefined,
    starterTray: TELVARO_STARTER_TRAY === '1',
  }),
);
