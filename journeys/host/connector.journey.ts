import { execFileSync } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, vi } from 'vitest';
import { hostJourney } from './startHost.ts';

hostJourney('the connector runs with the client, and ends with it', async ({ startHost, dist, userData }) => {
  const host = startHost([], { CODEX_EXECUTABLE: join(dist, 'codex/codex.exe'), LOCALAPPDATA: userData });
  const page = await host.openPage();
  await vi.waitFor(() => expect(host.tooltip()).toMatch(/Codex 连接器在线 \(:\d+\)$/), 20_000);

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
  const log = await readFile(join(userData, 'VizidAiagentRunner/logs/connector-stderr.log'), 'utf8');
  expect(log).toMatch(/connector exited code=0 signal=null\n$/);
  expect(execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })).not.toContain(userData);
});

hostJourney('a self-check leaves a picture and a verdict, and nothing on the screen', async ({ startHost, dist, userData }) => {
  const folder = join(userData, 'check');
  const codex = join(dist, 'codex/codex.exe');
  const host = startHost(['--smoke-test'], { CODEX_EXECUTABLE: codex, LOCALAPPDATA: userData, TELVARO_SMOKE_DIR: folder });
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
