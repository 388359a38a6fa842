import { expect, test, vi } from 'vitest';
import { holdPage } from './chunkReload.ts';

test('a browser asks before it closes a window in which something runs, and the desktop host can be ended', () => {
  const asks = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  const release = holdPage();
  expect(asks()).toBe(true);
  release();
  expect(asks()).toBe(false);
  vi.stubGlobal('telvaroDesktop', {});
  const releaseInHost = holdPage();
  expect(asks()).toBe(false);
  releaseInHost();
  vi.unstubAllGlobals();
});
