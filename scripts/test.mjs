/** Checks everything, the quickest first, and stops at the first fault. */
import { spawnSync } from 'node:child_process';
import { giveUp, installPackages, installSystemPackages } from './install.mjs';

const stages = {
  types: 'tsc -p .',
  lint: 'biome check .',
  'unused code': 'knip',
  'unit tests': 'vitest run --project "!journeys"',
  build: 'vite build --logLevel warn',
  journeys: 'vitest run --project journeys',
};

/** All tests at once keep a machine busy: they wait longer for what may still come. */
const env = { ...process.env, PATIENT_TESTS: '1' };

installPackages();
installSystemPackages();
for (const [name, command] of Object.entries(stages)) {
  const start = performance.now();
  const { status } = spawnSync(`npx ${command}`, { shell: true, stdio: 'inherit', env });
  const time = `${((performance.now() - start) / 1000).toFixed(1)} s`;
  if (status !== 0) giveUp(`\nStopped at ${name}, after ${time}: "npx ${command}" says what is wrong.`);
  // The last stage ends with its own summary.
  if (name !== 'journeys') console.log(`${name}: ${time}`);
}
