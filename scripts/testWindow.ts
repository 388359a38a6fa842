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
    const channels: BroadcastChannel[] = [];
    const WindowChannel = class extends BroadcastChannel {
      constructor(name: string) {
        super(name);
        channels.push(this);
      }
    };
    const window = environment.getVmContext();
    for (const [name, value] of Object.entries({ ...missing, BroadcastChannel: WindowChannel })) {
      Object.defineProperty(window, name, { value, configurable: true, writable: true });
    }
    return {
      ...environment,
      async teardown() {
        // They reach through the whole process: left open, they would answer the windows of the files that follow.
        for (const channel of channels) channel.close();
        await environment.teardown();
      },
    };
  },
} satisfies Environment;
