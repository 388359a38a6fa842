import { expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { deliveryFilePath, downloadDeliveryFile } from './delivery/deliveryFile.ts';
import { readTaskDetail } from './readTaskDetail.ts';
import { taskApi } from './taskApi.ts';

const base = '/app-api/vizid/app';

test.each([
  ['a claim without extras', () => taskApi.claimTask('7', 'r1'), 'POST /pool/task/7/claim', ''],
  ['a claim with an agent', () => taskApi.claimTask('7', 'r1', '9', true), 'POST /pool/task/7/claim?agentId=9&workloadAck=true', ''],
  ['a node for an agent', () => taskApi.claimNode('8', 'r1', '9', true), 'POST /node/8/claim?workloadAck=true', '{"agentId":"9"}'],
  ['own nodes', () => taskApi.getNodeMine(), 'GET /node/mine/page?pageNo=1&pageSize=100', ''],
  ['an id from the address bar', () => taskApi.getTaskDetail('1/../2?a'), 'GET /pool/task/1%2F..%2F2%3Fa/task-detail', ''],
])('%s', async (_name, send, line, body) => {
  const [call] = await callsOf(send);
  const query = call?.query.toString().replace(/&?clientType=20$/, '');
  expect([`${call?.method} ${call?.path.slice(base.length)}${query && `?${query}`}`, call?.body]).toEqual([line, body]);
});

test('a command is sent under the id that its caller keeps', async () => {
  const calls = await callsOf(() => taskApi.claimNode('8', 'claim-1'));
  expect(calls[0]?.headers.get('X-Request-Id')).toBe('claim-1');
});

async function callsOf(send: () => Promise<unknown>) {
  const calls = serve(() => json({ code: 0 }));
  await send();
  return calls;
}

test.each([
  [409, '任务已关闭，请查看本人历史详情', true],
  [500, '任务已关闭，请查看本人历史详情', false],
  [500, '该任务尚未审核通过或支付发布', true],
  [404, '任务不存在', false],
])('a task that the market refuses with %i "%s"', async (code, msg, isReadAsOwner) => {
  const calls = serve((call) => (call.path.includes('/pool/') ? json({ code, msg }) : json({ code: 0, data: { id: 7, title: '译文' } })));
  if (isReadAsOwner) expect(await readTaskDetail('7')).toMatchObject({ taskId: '7', title: '译文' });
  else await expect(readTaskDetail('7')).rejects.toThrow(msg);
  expect(calls).toHaveLength(isReadAsOwner ? 2 : 1);
});

const file = (body: string, type: string, status = 200) => new Response(body, { status, headers: { 'Content-Type': type } });

test.each([
  ['a file', file('abc', 'Application/Octet-Stream ; charset=binary'), 'abc'],
  ['a message in place of the file', file('{"msg":"文件已过期"}', 'application/json'), '文件已过期'],
  ['a page in place of the file', file('<html>', 'text/html'), '交付文件不可用'],
  ['a file of others', file('', 'text/plain', 403), '没有查看该文件的权限'],
  ['a lost file', file('', 'text/plain', 404), '交付文件不存在'],
  ['a failing service', file('', 'text/plain', 502), '交付文件下载失败'],
])('downloading %s', async (_name, answer, expected) => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  serve(() => answer);
  const outcome = await downloadDeliveryFile('8', 1, 0).then(
    (bytes) => bytes.text(),
    (failure: Error) => failure.message,
  );
  expect(outcome).toBe(expected);
});

test('a file is kept from whoever signs in meanwhile, and asked for by a whole version only', async () => {
  await expect(downloadDeliveryFile('8', 1, 0)).rejects.toThrow('请重新登录后下载');
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  serve(() => {
    saveSignInSession({ accessToken: 'a2', refreshToken: 'r2', userId: '9' });
    return file('abc', 'application/octet-stream');
  });
  await expect(downloadDeliveryFile('8', 1, 0)).rejects.toThrow('账号已变化，请重新下载');
  for (const [version, index] of [
    [0, 0],
    [1.5, 0],
    [1, -1],
  ] as const) {
    expect(() => deliveryFilePath('8', version, index)).toThrow('交付文件版本无效');
  }
});
