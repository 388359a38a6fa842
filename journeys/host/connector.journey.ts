import { execFileSync } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, vi } from 'vitest';
import { hostJourney, type StartedHost } from './startHost.ts';

const online = '连接器在线 · Codex';

const readLog = (userData: string) => readFile(join(userData, 'VizidAiagentRunner/logs/connector-stderr.log'), 'utf8');

/** The connector that a client runs. */
function connectorProcess({ process: host }: StartedHost): number {
  const children = execFileSync('ps', ['--ppid', String(host.pid), '-o', 'pid=,args='], { encoding: 'utf8' }).split('\n');
  const connector = children.find((line) => line.includes('aiagent-local-connector'));
  if (!connector) throw new Error('The client runs no connector');
  return Number.parseInt(connector, 10);
}

hostJourney('the start command opens the window, with Codex online', async ({ launch, service }) => {
  // Its other half builds the pages anew, under the eyes of all other journeys.
  const openWindow = `import { openWindow } from './scripts/window.mjs'; await openWindow('${service.url}');`;
  // Whatever the system calls the user's program.
  const codex = { CODEX_EXECUTABLE: '/bin/true' };
  const page = await launch(['--import', 'tsx', '--input-type', 'module', '--eval', openWindow], codex).openPage();
  await page.getByRole('button', { name: '登录工作台' }).waitFor();
  await page.getByText(online).waitFor();
});

hostJourney('a connector that was killed comes back', async ({ startHost, dist }) => {
  const host = startHost([], { CODEX_EXECUTABLE: join(dist, 'codex/codex.exe') });
  const page = await host.openPage();
  await page.getByText(online).waitFor();
  const killed = connectorProcess(host);
  process.kill(killed, 'SIGKILL');

  await expect.poll(() => connectorProcess(host)).not.toBe(killed);
  const readHealth = () =>
    page.evaluate(async () => {
      const info = await window.telvaroDesktop?.getConnectorInfo();
      return info?.ok && (await fetch(`${info.baseUrl}/health`)).json();
    });
  await expect.poll(readHealth).toMatchObject({ service: 'telvaro-local-connector' });
  await page.getByText(online).waitFor();
});

hostJourney('a connector that keeps dying is started again three times, then when the user asks', async ({ startHost, dist, userData }) => {
  const control = JSON.stringify({ crash: true });
  const host = startHost([], { CODEX_EXECUTABLE: join(dist, 'codex/codex.exe'), TELVARO_CONNECTOR_CONTROL: control });
  const page = await host.openPage();
  const deaths = async () => (await readLog(userData)).match(/connector exited code=1/g)?.length;
  await expect.poll(deaths).toBe(4);
  await page.waitForTimeout(2000);
  expect(await deaths()).toBe(4);
  await page.getByText('本地连接器待就绪').waitFor();

  expect(await page.evaluate(() => window.telvaroDesktop?.ensureConnector())).toEqual({
    ok: false,
    error: '内置连接器启动失败，请检查端口或程序路径。',
  });
  await expect.poll(deaths).toBe(5);
});

hostJourney('the connector runs with the client, and ends with it', async ({ startHost, dist, userData }) => {
  const host = startHost([], { CODEX_EXECUTABLE: join(dist, 'codex/codex.exe') });
  const page = await host.openPage();
  await vi.waitFor(() => expect(host.tooltip()).toMatch(/Codex 连接器在线 \(:\d+\)$/), 20_000);
  // The connector may be there before the page is.
  await page.getByText(online).waitFor();

  const dialogs = await page.context().newCDPSession(page);
  await dialogs.send('Page.enable');
  await dialogs.send('Page.setInterceptFileChooserDialog', { enabled: true });
  dialogs.on('Page.fileChooserOpened', ({ backendNodeId }) =>
    dialogs.send('DOM.setFileInputFiles', { backendNodeId, files: [join(userData, 'xdg-open')] }),
  );
  const choice = await page.evaluate(() => window.telvaroDesktop?.chooseCodex());
  expect(choice).toEqual({ ok: false, error: '请选择本机 Codex 可执行程序。' });

  host.pickFromTray('退出Telvaro');
  expect(await host.exited).toBe(0);
  expect(await readLog(userData)).toMatch(/connector exited code=0 signal=null\n$/);
  // Chromium's own programs end a moment after it.
  const running = () => execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' }).split('\n');
  await expect.poll(() => running().filter((program) => program.includes(userData))).toEqual([]);
});

hostJourney('a self-check leaves a picture and a verdict, and nothing on the screen', async ({ startHost, dist, userData }) => {
  const folder = join(userData, 'check');
  const codex = join(dist, 'codex/codex.exe');
  const host = startHost(['--smoke-test'], { CODEX_EXECUTABLE: codex, TELVARO_SMOKE_DIR: folder });
  expect(await host.exited).toBe(0);
  const verdict = await readFile(join(folder, 'smoke.json'), 'utf8');
  expect(JSON.parse(verdict)).toMatchObject({
    passed: true,
    errors: [],
    health: { version: 12 },
    rendered: { invalidLogin: { body: { code: 400 } } },
  });
  expect(verdict).not.toContain('authToken');
  expect((await readFile(join(folder, 'window.png'))).toString('latin1', 1, 4)).toBe('PNG');
});
