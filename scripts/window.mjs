import { spawn } from 'node:child_process';
import { findChromium } from './chromium.mjs';

/** Opens the client in a window of Chromium without tabs, with a profile that stays. Closing it ends the process. @param {string} url */
export function openWindow(url) {
  const chromium = findChromium();
  const hasDisplay = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  if (!chromium || !hasDisplay) {
    console.log(`No ${chromium ? 'display' : 'Chromium'} here: open ${url} in a browser.`);
    return;
  }
  const window = spawn(
    chromium,
    [
      `--app=${url}`,
      '--user-data-dir=.run/window',
      '--window-size=1440,900',
      '--no-first-run',
      '--disable-background-networking',
      // Chromium has no sandbox for root.
      ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
    ],
    { stdio: 'ignore' },
  );
  window.once('exit', () => process.exit());
  process.once('exit', () => window.kill());
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, () => process.exit());
}
