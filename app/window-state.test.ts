import { readFileSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { loadWindowState, openWindowState } from './window-state.ts';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'window-state-'));
});
afterAll(() => rm(folder, { recursive: true }));

const workArea = () => ({ x: 0, y: 0, width: 1920, height: 1040 });
const normal = { width: 1440, height: 960, maximized: false, dark: false };

test.each([
  ['nothing', undefined, {}],
  ['broken text', '{"width":', {}],
  ['no object', '5', {}],
  ['an empty object', '{}', normal],
  ['sizes out of range', '{"width":500,"height":9000}', { ...normal, width: 900, height: 2160 }],
  ['a size that is no number', '{"width":"abc"}', normal],
  ['flags', '{"maximized":true,"dark":1}', { ...normal, maximized: true, dark: true }],
  ['a place on the display', '{"x":10.4,"y":20.6}', { ...normal, x: 10, y: 21 }],
  ['a place nearly outside', '{"x":1800,"y":-40}', { ...normal, x: 1800, y: -40 }],
  ['a place out of reach', '{"x":1801,"y":20}', normal],
  ['a place on a display that is gone', '{"x":-1921,"y":20}', normal],
  ['half a place', '{"x":10}', normal],
])('a file with %s', async (_what, content, expected) => {
  const file = join(folder, 'read.json');
  await rm(file, { force: true });
  if (content !== undefined) await writeFile(file, content);
  expect(await loadWindowState(file, workArea)).toEqual(expected);
});

test('quick changes are merged and written once, at the latest when the process ends', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const file = join(folder, 'new', 'state.json');
  const written = () => JSON.parse(readFileSync(file, 'utf8'));
  const state = await openWindowState(file, workArea);

  state.save({ x: 1, y: 2, width: 1000, height: 700, maximized: false });
  vi.advanceTimersByTime(200);
  state.save({ maximized: true });
  vi.advanceTimersByTime(249);
  expect(written).toThrow();
  vi.advanceTimersByTime(1);
  expect(written()).toEqual({ x: 1, y: 2, width: 1000, height: 700, maximized: true });

  state.save({ dark: true });
  state.flush();
  expect(written()).toMatchObject({ width: 1000, dark: true });
});
