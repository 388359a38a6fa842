import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { demoUsers } from './demoUsers.ts';
import { type LocalService, openLocalService } from './server.ts';
import { signIn } from './testClient.ts';

let service: LocalService;
afterEach(() => service.close());

test('each demo account has its own profile, settings and notices', async () => {
  service = await openLocalService();
  const linMu = await signIn(service, demoUsers.linMu);
  const chenYu = await signIn(service, demoUsers.chenYu);

  await linMu('PUT settings/mine', { theme: 'dark' });
  await linMu('POST notification/read-all', {});
  service.control.account.notify(demoUsers.linMu.id, { noticeTitle: '提现已到账', refBizType: 'withdraw' });

  expect(await linMu('GET settings/mine')).toMatchObject({ data: { theme: 'dark', paletteId: '11' } });
  expect(await linMu('GET notification/unread-count')).toMatchObject({ data: { unreadCount: 1 } });
  expect(await linMu('GET notification/page?pageSize=1')).toMatchObject({ data: { list: [{ noticeTitle: '提现已到账' }], total: 25 } });
  expect(await chenYu('GET settings/mine')).toMatchObject({ data: { theme: 'system' } });
  expect(await chenYu('GET notification/unread-count')).toMatchObject({ data: { unreadCount: 3 } });
  expect(await chenYu('GET user/profile')).toMatchObject({ data: { userId: demoUsers.chenYu.id, nickname: '陈屿' } });
});

test('a request that needs a confirmation takes effect only after it', async () => {
  service = await openLocalService();
  const linMu = await signIn(service, demoUsers.linMu);
  const flowId = service.control.agentFlow.askBefore({ method: 'PUT', path: 'user/profile' }, '确认修改资料？');
  const rename = () => linMu('PUT user/profile', { nickname: '沐沐' }, { 'X-Request-Id': 'rename' });

  expect(await rename()).toMatchObject({ code: 461, msg: `确认修改资料？ [flow:${flowId}]` });
  expect(await rename()).toMatchObject({ code: 461 });
  expect(await linMu('GET user/profile')).toMatchObject({ data: { nickname: '林沐' } });
  expect(await linMu(`POST agent-flow/confirm/${flowId}`)).toMatchObject({ code: 0 });
  expect(await rename()).toMatchObject({ code: 0 });
  expect(await linMu('GET user/profile')).toMatchObject({ data: { nickname: '沐沐' } });
});

test('the window app has its page at each of its routes, and missing files stay missing', async () => {
  const webFiles = await mkdtemp(join(tmpdir(), 'web-files-'));
  onTestFinished(() => rm(webFiles, { recursive: true }));
  await writeFile(join(webFiles, 'index.html'), '<title>页面</title>');
  await writeFile(join(webFiles, 'main.js'), 'start()');
  service = await openLocalService({ webFiles });

  const open = async (path: string) => {
    const answer = await fetch(service.url + path);
    return `${answer.status} ${answer.headers.get('Content-Type')}`;
  };
  expect(await Promise.all(['/', '/tasks/12', '/main.js', '/missing.js', '/app-api/missing'].map(open))).toEqual([
    '200 text/html; charset=utf-8',
    '200 text/html; charset=utf-8',
    '200 text/javascript; charset=utf-8',
    '404 application/json; charset=utf-8',
    '404 application/json; charset=utf-8',
  ]);
});
