import { afterEach, beforeEach, expect, test } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { type Ask, signIn } from '#local-service/testClient.ts';
import { demoTasks } from './demo/stories.ts';

let service: LocalService;
beforeEach(async () => {
  service = await openLocalService();
});
afterEach(() => service.close());

interface Row {
  readonly id: bigint;
  readonly taskId: bigint;
  readonly nodeId: bigint;
  readonly pushStatus: string;
}
const pushesOf = async (ask: Ask, status = 'pending,viewed') =>
  ((await ask(`GET node/match/pushes?pageSize=100&status=${status}`)).data as { list: readonly Row[] }).list;

test('whoever fits hears of a task once it is paid for, and can take its node at once', async () => {
  const { chenYu, zhaoKe } = demoUsers;
  const task = service.state.tasks.tasks.find(
    ({ stage, category, claimStrategy, publisherId }) =>
      stage === 'pending_escrow' && claimStrategy === 'by_node' && publisherId !== chenYu.id && category === 'copywriting',
  );
  const chen = await signIn(service, chenYu);
  service.control.publishing.pay(task?.id ?? 0n);
  expect(await chen('GET notification/page?pageSize=1')).toMatchObject({ data: { list: [{ refBizType: 'node_match_push' }] } });
  const [push] = await pushesOf(chen);
  expect(push).toMatchObject({ taskId: task?.id, pushStatus: 'pending' });
  expect(await chen(`GET node/match/push/${push?.id}`)).toMatchObject({ data: { pushStatus: 'viewed', actions: { canAccept: true } } });
  expect(await (await signIn(service, zhaoKe))(`POST node/match/push/${push?.id}/accept`, {})).toMatchObject({ code: 404 });
  service.control.tasks.work(chenYu.id, 10);
  expect(await chen(`POST node/match/push/${push?.id}/accept`, {})).toMatchObject({ code: 428 });
  expect(await chen(`POST node/match/push/${push?.id}/accept?workloadAck=true`, {})).toMatchObject({ data: { nodeId: push?.nodeId } });
  expect(service.state.claims.made).toMatchObject([{ userId: chenYu.id, nodeId: push?.nodeId }]);
});

test('everybody has pushes to answer and some that are over, and a node that is gone cannot be accepted', async () => {
  for (const user of Object.values(demoUsers)) {
    const ask = await signIn(service, user);
    expect(await pushesOf(ask)).not.toHaveLength(0);
    expect(await pushesOf(ask, 'accepted,rejected,ignored,expired')).not.toHaveLength(0);
  }
  const ask = await signIn(service, demoUsers.linMu);
  const [push, other] = await pushesOf(ask);
  service.control.claims.claim(demoUsers.wangLan.id, push?.taskId ?? 0n, push?.nodeId);
  expect(await ask(`POST node/match/push/${push?.id}/accept`, {})).toMatchObject({ code: 409 });
  if (other) expect(await ask(`POST node/match/push/${other.id}/reject`, { reason: '时间不合适' })).toMatchObject({ code: 0 });
  expect(await pushesOf(ask, 'rejected,expired')).toEqual(
    expect.arrayContaining([expect.objectContaining({ id: push?.id, pushStatus: 'expired' })]),
  );
});

test('friends are invited into a private project once each, and are members when they accept', async () => {
  const { linMu, chenYu, zhouYining, wangLan } = demoUsers;
  const { id } = demoTasks.teamArticles;
  const lin = await signIn(service, linMu);
  const invite = (inviteeUserIds: readonly bigint[]) => lin(`POST task/${id}/invitations`, { inviteeUserIds });
  expect(await invite([linMu.id])).toMatchObject({ code: 400 });
  expect(await invite([chenYu.id, zhouYining.id, wangLan.id])).toMatchObject({
    data: { taskId: id, alreadyMember: [`${chenYu.id}`], duplicated: [`${zhouYining.id}`], invited: [`${wangLan.id}`], notFriend: [] },
  });
  const wang = await signIn(service, wangLan);
  await wang(`POST task/${id}/invitations/accept`);
  expect(await lin(`GET task/${id}/invitations?status=accepted`)).toMatchObject({
    data: {
      list: expect.arrayContaining([
        expect.objectContaining({ inviteeUserId: wangLan.id, inviteRound: 2, respondedAt: expect.any(String) }),
      ]),
    },
  });
  expect(await lin(`GET task/${id}/detail`)).toMatchObject({ data: { inviteUserIds: expect.stringContaining(String(wangLan.id)) } });
});
