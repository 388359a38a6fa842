import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';

/** Notes in a file beside it how it was started, and that it was asked to end. */
const browserStandIn = `#!/bin/sh
echo "$@" > "$0.log"
trap 'echo ended >> "$0.log"; exit' TERM
while true; do sleep 0.1; done`;

async function takePort() {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  return { port: (server.address() as AddressInfo).port, free: () => new Promise<void>((freed) => server.close(() => freed())) };
}

function startClient(environment: NodeJS.ProcessEnv) {
  const client = spawn(process.execPath, ['scripts/start.mjs'], { env: { ...process.env, NODE_ENV: undefined, ...environment } });
  onTestFinished(() => void client.kill());
  let output = '';
  for (const stream of [client.stdout, client.stderr]) stream.on('data', (text) => (output += text));
  return { client, output: () => output, ended: once(client, 'close').then(([code]) => ({ code, output })) };
}

test('the start serves the client, opens its window and ends both together', { timeout: 180_000 }, async () => {
  const folder = await mkdtemp(join(tmpdir(), 'start-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const browser = join(folder, 'browser');
  await writeFile(browser, browserStandIn, { mode: 0o755 });
  const { port, free } = await takePort();
  await free();

  const { client, ended } = startClient({ PORT: `${port}`, CHROMIUM: browser, DISPLAY: ':0', TELVARO_USER_DATA: folder });
  const log = () => readFile(`${browser}.log`, 'utf8');
  await vi.waitFor(async () => expect(await log()).toContain('--app=https://app.telvaro.example/messages'), { timeout: 170_000 });
  expect(await (await fetch(`http://127.0.0.1:${port}/login`)).text()).toContain('Telvaro管家');
  client.kill('SIGINT');
  expect((await ended).output).toContain('13800138000');
  await vi.waitFor(async () => expect(await log()).toContain('ended'));
});

test('without a window that opens the service stays, for a browser', { timeout: 180_000 }, async () => {
  const { port, free } = await takePort();
  await free();
  const { client, output, ended } = startClient({ PORT: `${port}`, CHROMIUM: '/bin/false', DISPLAY: ':0' });
  await vi.waitFor(() => expect(output()).toContain(`Open http://127.0.0.1:${port} in a browser.`), { timeout: 170_000 });
  expect((await fetch(`http://127.0.0.1:${port}/login`)).status).toBe(200);
  client.kill('SIGINT');
  await ended;
});

test('a port in use ends the start with what to do', { timeout: 180_000 }, async () => {
  const { port, free } = await takePort();
  onTestFinished(free);
  const { code, output } = await startClient({ PORT: `${port}` }).ended;
  expect([code, output.trim().split('\n').at(-1)]).toEqual([1, `Port ${port} is in use. Set PORT to a free one.`]);
});
