/**
 * Sends commands on 100,000 random journeys, spread over the cores: with what is lost, late or refused, two windows, and changes of
 * account, storage and clock. Fails when one takes effect twice, is forgotten, or cannot be brought to an end.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { availableParallelism } from 'node:os';
import { text } from 'node:stream/consumers';

const stories = 100_000;
const testFiles = [
  'app/web/features/task-lifecycle/claim/claimUnderFaults.test.ts',
  'app/web/features/task-lifecycle/lifecycleController.test.ts',
  'app/web/features/task-escrow/escrowUnderFaults.test.ts',
];
/** Claims of a node and of a whole task, what a controller sends, and the order for a reward. */
const commands = 4;
const title = 'whatever happens on the way';

const cores = availableParallelism();
const storiesOfEach = Math.ceil(stories / cores / commands);

async function tellStories(): Promise<boolean> {
  const vitest = ['node_modules/vitest/vitest.mjs', 'run', '--testTimeout', '0', '--no-file-parallelism', '-t', title, ...testFiles];
  const tests = spawn(process.execPath, vitest, {
    env: { ...process.env, TELVARO_STORIES: String(storiesOfEach) },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const [output, [status]] = await Promise.all([text(tests.stdout), once(tests, 'exit')]);
  const isGood = status === 0 && output.includes(`${commands} passed`);
  if (!isGood) console.log(output);
  return isGood;
}

const started = performance.now();
const results = await Promise.all(Array.from({ length: cores }, tellStories));
const seconds = (performance.now() - started) / 1_000;
const isGood = results.every(Boolean);
console.log(`${stories} journeys of a command on ${cores} cores, ${seconds.toFixed()} s: ${isGood ? 'ok' : 'failed, see above'}`);
if (!isGood) process.exitCode = 1;
