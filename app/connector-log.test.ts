import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createConnectorLog } from './connector-log.ts';

const limit = 5 * 1024 * 1024;

test.each([
  ['at its limit goes on', limit, 0],
  ['above its limit is put aside', limit + 1, limit + 1],
])('a log %s', async (_name, size, putAside) => {
  const LOCALAPPDATA = await mkdtemp(join(tmpdir(), 'log-'));
  onTestFinished(() => rm(LOCALAPPDATA, { recursive: true }));
  const folder = join(LOCALAPPDATA, 'VizidAiagentRunner/logs');
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, 'connector-stderr.prev.log'), '');
  await writeFile(join(folder, 'connector-stderr.log'), Buffer.alloc(size, 'x'));

  const log = createConnectorLog({ LOCALAPPDATA });
  await log.open();
  log.write('a line\n');
  await log.close();

  expect((await stat(join(folder, 'connector-stderr.prev.log'))).size).toBe(putAside);
  expect((await readFile(join(folder, 'connector-stderr.log'), 'utf8')).slice(size - putAside)).toMatch(/^\[\d{4}-.+Z\] a line\n$/);
});

test('without a folder it takes every call and writes nothing', async () => {
  const log = createConnectorLog({ LOCALAPPDATA: '/dev/null' });
  await log.open();
  log.write('a line\n');
  await log.close();
});
