import { afterEach, beforeEach, expect, test } from 'vitest';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { type Ask, clientOf } from '#local-service/testClient.ts';
import { isOpen } from './tasks/records.ts';

const mobile = '13700137000';
const password = 'Newcomer@1';

let service: LocalService;
let newcomer: Ask;
let id: bigint;

beforeEach(async () => {
  service = await openLocalService();
  const visitor = clientOf(service);
  await visitor('POST auth/sms/send', { mobile, scene: 22 });
  const code = service.control.auth.smsCode(mobile, 'register');
  await visitor('POST auth/sms/register', { mobile, code, password, acceptedUserService: true, acceptedPrivacy: true });
  const session = (await visitor('POST auth/password/login', { mobile, password })).data as { accessToken: string; userId: bigint };
  newcomer = clientOf(service, session.accessToken);
  id = session.userId;
});
afterEach(() => service.close());

test("a newcomer is welcomed, and has nothing of others' business", async () => {
  expect(await newcomer('GET notification/page')).toMatchObject({ data: { list: [{ noticeTitle: '欢迎使用 Telvaro管家' }], total: 1 } });
  expect(await newcomer('GET aiagent/agent/page')).toMatchObject({ data: { total: 0 } });
  expect(await newcomer('GET wallet/summary')).toMatchObject({ data: { availableBalance: '0.00', ledgerCount: 0 } });
  const { list } = (await newcomer('GET im/inbox')).data as { list: readonly { title: string }[] };
  expect(list.map(({ title }) => title).sort()).toEqual(['健康提醒', '平台通知'].sort());
});

test('whoever takes work has proved who they are, and whoever is paid out has bound their WeChat', async () => {
  const node = service.state.tasks.tasks
    .filter(({ stage, listed, mode, claimStrategy }) => stage === 'published' && listed && mode === 'market' && claimStrategy === 'by_node')
    .flatMap(({ pieces }) => pieces)
    .find((piece) => isOpen(piece) && piece.worker === 'human');
  const claim = () => newcomer(`POST node/${node?.id}/claim`, {});
  expect(await claim()).toMatchObject({ status: 200, msg: '当前操作需要实名认证' });
  expect(await newcomer('POST identity/verify', { realName: 'New', idCard: '11010519491231002X' })).toMatchObject({ code: 400 });
  expect(await newcomer('POST identity/verify', { realName: '新人', idCard: '11010519491231002X' })).toMatchObject({
    data: { verified: true },
  });
  expect(await claim()).toMatchObject({ code: 0 });

  const apply = () => newcomer('POST wallet/withdraw/create', { amount: '1.00' });
  expect(await newcomer('GET wallet/summary')).toMatchObject({ data: { withdrawReady: false, wechatBound: false } });
  expect(await apply()).toMatchObject({ msg: expect.stringContaining('还没有绑定微信') });
  service.control.identity.bindWechat(id);
  expect(await newcomer('GET wallet/summary')).toMatchObject({ data: { withdrawReady: true } });
  expect(await apply()).toMatchObject({ msg: '余额不足' });
});
