import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runInNewContext } from 'node:vm';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { DesktopBridge } from './bridge.ts';
import { bundleHost } from './bundle.ts';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'bundle-'));
  await bundleHost(folder);
}, 60_000);
afterAll(() => rm(folder, { recursive: true }));

/** Runs the bridge script as the page's sandbox does: with nothing but Electron's own module. */
async function loadBridge(platform: string) {
  const ipcRenderer = { invoke: vi.fn(async () => undefined), on: vi.fn(), off: vi.fn() };
  const contextBridge = { exposeInMainWorld: vi.fn<(name: string, bridge: DesktopBridge) => void>() };
  const modules: Record<string, unknown> = { electron: { ipcRenderer, contextBridge } };
  const script = await readFile(join(folder, 'preload.cjs'), 'utf8');
  runInNewContext(script, { require: (name: string) => modules[name], process: { platform }, exports: {}, module: { exports: {} } });
  const [name, bridge] = contextBridge.exposeInMainWorld.mock.calls[0]!;
  expect(name).toBe('telvaroDesktop');
  return { bridge, ipcRenderer };
}

test('the page gets the bridge, and its listeners never see the event', async () => {
  const { bridge, ipcRenderer } = await loadBridge('win32');
  await bridge.setThemeMode('any text' as never);
  expect(ipcRenderer.invoke).toHaveBeenCalledWith('telvaro:theme-mode', true);

  const heard = vi.fn();
  const stop = bridge.windowControls!.onMaximizedChange(heard);
  const [channel, forward] = ipcRenderer.on.mock.calls[0]!;
  forward({ sender: 'the host' }, true);
  expect(channel).toBe('telvaro:window-state');
  expect(heard.mock.calls).toEqual([[true]]);
  stop();
  expect(ipcRenderer.off).toHaveBeenCalledWith(channel, forward);
});

test('only Windows has window controls in the page', async () => {
  expect((await loadBridge('darwin')).bridge.windowControls).toBeUndefined();
});
