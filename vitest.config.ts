import { availableParallelism } from 'node:os';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

/** How long tests wait for what may still come. A busy machine is slow, not wrong; but whoever runs a test by hand hears soon what is missing. */
const patience = process.env.PATIENT_TESTS ? 60_000 : 10_000;

/** Unit tests stand beside their module: those of the window app run in jsdom, all others in Node. Journeys drive a real browser. */
export default defineConfig({
  plugins: [react()],
  test: {
    restoreMocks: true,
    testTimeout: 3 * patience,
    hookTimeout: 120_000,
    // A single worker would run all files in one window.
    maxWorkers: Math.max(2, availableParallelism() - 1),
    expect: { poll: { timeout: patience } },
    provide: { patience },
    setupFiles: ['scripts/testPatience.ts'],
    projects: [
      {
        extends: true,
        test: {
          name: 'web',
          environment: './scripts/testWindow.ts',
          pool: 'vmForks',
          include: ['app/web/**/*.test.{ts,tsx}'],
          setupFiles: ['app/web/testSetup.ts'],
          // The service's own hours: its times read as they were written.
          env: { TZ: 'Asia/Shanghai' },
        },
      },
      {
        extends: true,
        test: {
          name: 'node',
          environment: 'node',
          include: ['app/*.test.ts', 'app/{chromium,electron}/**/*.test.ts', '{local-service,local-connector,scripts}/**/*.test.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'journeys',
          environment: 'node',
          include: ['journeys/**/*.journey.ts'],
          globalSetup: 'journeys/harness/setup.ts',
          // Some stories go through many hands, beside others that do too.
          testTimeout: 480_000,
          expect: { poll: { timeout: 60_000 } },
          provide: { patience: 60_000 },
          // The journeys of a worker share its browser, and a browser wants a core of its own.
          isolate: false,
          maxWorkers: '75%',
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
