import { spawn } from 'node:child_process';
import { mkdir, rm, symlink } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { findChromium } from './chromium.mjs';

/** Opens the client's window. Closing it ends the process. @param {string} url where the service is */
export async function openWindow(url) {
  const chromium = findChromium();
  const hasDisplay = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  if (!chromium || !hasDisplay) {
    console.log(`No ${chromium ? 'display' : 'Chromium'} here. Open ${url} in a browser.`);
    return;
  }
  const window = process.platform === 'linux' ? await startHost(chromium, url) : startBrowser(chromium, url);
  window.once('exit', (code) => {
    if (!code) process.exit();
    console.log(`The window could not be opened. Open ${url} in a browser.`);
  });
  process.once('exit', () => window.kill());
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, () => window.kill() || process.exit());
}

/** The desktop host, with the connector beside it. @param {string} chromium @param {string} url */
async function startHost(chromium, url) {
  // The packages may have been installed only now.
  const { build } = await import('vite');
  const { bundleHost } = await import('../app/bundle.ts');
  await Promise.all([bundleHost(), build({ configFile: 'local-connector/vite.config.ts', logLevel: 'warn' })]);
  // The host behaves as on Windows, where it accepts the program under this name alone.
  const codex = resolve('.run/codex/codex.exe');
  await mkdir(dirname(codex), { recursive: true });
  await rm(codex, { force: true });
  await symlink(resolve(process.env.CODEX_EXECUTABLE ?? 'dist/codex/codex.exe'), codex);
  const environment = {
    CHROMIUM: chromium,
    TELVARO_SERVICE: url,
    // Where the connector's log goes.
    LOCALAPPDATA: resolve('.run'),
    ...process.env,
    CODEX_EXECUTABLE: codex,
  };
  // Ctrl-C must not reach the connector, which the host ends in its own way.
  return spawn(process.execPath, ['dist/chromium.js'], { stdio: 'inherit', env: environment, detached: true });
}

/** The host's window needs Linux. Elsewhere a window of the browser shows the same pages. @param {string} chromium @param {string} url */
function startBrowser(chromium, url) {
  const settings = ['--user-data-dir=.run/window', '--window-size=1440,900', '--no-first-run', '--disable-background-networking'];
  return spawn(chromium, [`--app=${url}`, ...settings], { stdio: 'ignore' });
}
