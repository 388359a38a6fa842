import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

/** Unit tests stand beside their module. Those of the window app run in jsdom, all others in Node. */
export default defineConfig({
  plugins: [react()],
  test: {
    restoreMocks: true,
    projects: [
      {
        extends: true,
        test: { name: 'web', environment: 'jsdom', include: ['app/web/**/*.test.{ts,tsx}'], setupFiles: ['app/web/testSetup.ts'] },
      },
      {
        extends: true,
        test: {
          name: 'node',
          environment: 'node',
          include: ['app/*.test.ts', 'app/{chromium,electron}/**/*.test.ts', '{local-service,local-connector,scripts}/**/*.test.ts'],
        },
      },
    ],
  },
});
