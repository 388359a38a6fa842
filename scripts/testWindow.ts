import { webcrypto } from 'node:crypto';
import { builtinEnvironments, type Environment } from 'vitest/runtime';

const { jsdom } = builtinEnvironments;
/** What browsers have, and jsdom does not. */
const missing = { ReadableStream, TransformStream, PerformanceObserver, crypto: webcrypto };

/** Gives each file of tests a window of its own within a process that many files share: a process for each took most of the time. */
export default {
  ...jsdom,
  async setupVM(options) {
    const environment = await jsdom.setupVM?.(options);
    if (!environment) throw new Error('This jsdom cannot give a file of tests a window of its own.');
    const window = environment.getVmContext();
    for (const [name, value] of Object.entries(missing)) Object.defineProperty(window, name, { value, configurable: true, writable: true });
    return environment;
  },
} satisfies Environment;
