import { afterAll, beforeAll, expect, test } from 'vitest';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import { stateOf } from '#local-service/families/tasks/records.ts';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { clientOf, signIn } from '#local-service/testClient.ts';

let service: LocalService;
beforeAll(async () => {
  service = await openLocalService();
});
afterAll(() => service.close());

test('the figures of somebody are counted out of their finished work', async () => {
  const chen = await signIn(service, demoUsers.chenYu);
  const { data } = await chen('GET user/practice-record/page?pageSize=5');
  const { list, total } = data as { list: { nodeId: bigint }[]; total: number };
  expect(total).toBeGreaterThan(0);
  expect(await chen(`GET reputation/${demoUsers.chenYu.id}`)).toMatchObject({
    data: { totalOrders: expect.any(Number), hasDeliveryMetrics: true },
  });
  const certificate = await chen('POST user/practice-certificate/apply', { recordIds: [String(list[0]?.nodeId)] });
  expect(certificate).toMatchObject({ data: { verifyUrl: expect.stringMatching(/^https:/) } });
  const newcomer = await signIn(service, demoPeople.wuTong);
  expect(await newcomer(`GET reputation/${demoPeople.wuTong.id}`)).toMatchObject({ data: { levelName: '新手', totalOrders: 0 } });
});

test('whoever registers with a code stands in the list of its owner, who is rewarded once their first task has ended', async () => {
  const lin = await signIn(service, demoUsers.linMu);
  const { data } = await lin('GET invite/my-code');
  const { inviteCode } = data as { inviteCode: string };
  const mobile = '13700137000';
  const visitor = clientOf(service);
  await visitor('POST auth/sms/send', { mobile, scene: 22 });
  const code = service.control.auth.smsCode(mobile, 'register');
  const consent = { acceptedUserService: true, acceptedPrivacy: true };
  await visitor('POST auth/sms/register', { mobile, code, password: 'Newcomer@2026', inviteCode, ...consent });
  const stats = () => lin('GET invite/my-stats');
  const { inviteList } = (await stats()).data as { inviteList: { id: bigint; rewardStatus: string }[] };
  const [invitee] = inviteList;
  expect(invitee?.rewardStatus).toBe('待完成首单');

  const task = service.state.tasks.tasks.find((known) => stateOf(known) === 'pending_acceptance');
  const publisher = Object.values({ ...demoUsers, ...demoPeople }).find(({ id }) => id === task?.publisherId);
  if (!task || !invitee || !publisher) throw new Error('The demo has no such task.');
  for (const { owner } of task.pieces) if (owner) Object.assign(owner, { userId: invitee.id });
  expect(await stats()).toMatchObject({ data: { totalRewards: '0.00', inviteList: [{ rewardStatus: '待任务结束' }] } });
  const balance = async () => Number(((await lin('GET wallet/summary')).data as { availableBalance: string }).availableBalance);
  const before = await balance();
  await (await signIn(service, publisher))(`POST task/${task.id}/accept`, { action: 'accept' });
  expect((await balance()) - before).toBeCloseTo(20);
  await stats();
  expect(await stats()).toMatchObject({ data: { totalRewards: '20.00', inviteList: [{ rewardStatus: '已发放' }] } });
  expect((await balance()) - before).toBeCloseTo(20);
});

test('a copy holds the data of its user alone, and is made anew once it is too old', async () => {
  const wang = await signIn(service, demoUsers.wangLan);
  const { data: made } = await wang('POST im/data-rights/copy-requests', {});
  const { id } = made as { id: bigint };
  const { data } = await wang(`POST im/data-rights/export-requests/${id}/deliver`, { download: true });
  const { payload } = data as { payload: { data: { account: unknown } } };
  expect(payload.data.account).toEqual([{ userId: demoUsers.wangLan.id, mobile: demoUsers.wangLan.mobile }]);
  service.control.accountRights.expireExport(demoUsers.wangLan.id);
  expect(await wang(`POST im/data-rights/export-requests/${id}/deliver`, { download: true })).toMatchObject({ code: 410 });
  expect(await wang(`POST im/data-rights/export-requests/${id}/renew`, { download: true })).toMatchObject({
    data: { renewedFromRequestId: id },
  });
  const lin = await signIn(service, demoUsers.linMu);
  expect(await lin(`POST im/data-rights/export-requests/${id}/deliver`, { download: true })).toMatchObject({ code: 404 });
});
