import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];
/** Where browsers stand on systems that keep them off the PATH. */
const places = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
  'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
];

/** The full path of a Chromium: the one that CHROMIUM names, else the first one found. */
export const findChromium = () => process.env.CHROMIUM || names.map(onPath).find(Boolean) || places.find((place) => existsSync(place));

/** A Chromium that draws pages alone. For each window the whole one starts a toolbar too, seen or not, and takes three times the work. */
export const findHeadlessShell = () => process.env.CHROMIUM || onPath('chromium-headless-shell');

/** @param {string} name */
export const onPath = (name) =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .map((folder) => join(folder, name))
    .find((path) => existsSync(path));
