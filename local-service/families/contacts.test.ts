import { afterEach, beforeEach, expect, test } from 'vitest';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';

const { linMu, chenYu, zhaoKe, wangLan } = demoUsers;

let service: LocalService;
beforeEach(async () => {
  service = await openLocalService();
});
afterEach(() => service.close());

test('whoever is found by phone can be asked, accepts, and is a friend with a conversation', async () => {
  const [zhao, wang] = await Promise.all([signIn(service, zhaoKe), signIn(service, wangLan)]);
  const relation = async () => (await zhao(`GET user/${wangLan.id}/profile-card`)).data;
  expect(await zhao(`GET user/search?type=phone&keyword=${wangLan.mobile}`)).toMatchObject({ data: { list: [{ userId: wangLan.id }] } });
  expect(await relation()).toMatchObject({ friendRelation: 'none' });
  expect(await zhao(`POST im/friend/${wangLan.id}/conversation`, {})).toMatchObject({ code: 403 });

  await zhao('POST im/friend/request', { friendUserId: String(wangLan.id), message: '想请教一下看板配色' });
  expect(await relation()).toMatchObject({ friendRelation: 'outgoing_pending' });
  expect(await wang(`GET user/${zhaoKe.id}/profile-card`)).toMatchObject({ data: { friendRelation: 'incoming_pending' } });
  const { data } = await wang('GET im/friends');
  const [request] = (data as { pendingRequests: { requestId: bigint }[] }).pendingRequests;
  expect(request).toMatchObject({ nickname: '赵可', requestMessage: '想请教一下看板配色' });

  expect(await wang(`POST im/friend/${request?.requestId}/accept`, {})).toMatchObject({ code: 0 });
  expect(await wang(`POST im/friend/${request?.requestId}/accept`, {})).toMatchObject({ code: 404 });
  expect(await relation()).toMatchObject({ friendRelation: 'friends' });
  expect(await zhao(`POST im/friend/${wangLan.id}/conversation`, {})).toMatchObject({ data: { conversationId: expect.anything() } });
});

test('who does not want to be found by phone is not', async () => {
  const [chen, wang] = await Promise.all([signIn(service, chenYu), signIn(service, wangLan)]);
  await wang('PUT settings/mine', { phoneDiscoverable: false });
  expect(await chen(`GET user/search?type=phone&keyword=${wangLan.mobile}`)).toMatchObject({ data: { list: [] } });
  expect(await chen('GET user/search?type=nickname&keyword=王岚')).toMatchObject({ data: { list: [{ userId: wangLan.id }] } });
});

test('a stranger is heard once accepted, and a blocked one cannot ask', async () => {
  const [lin, chen] = await Promise.all([signIn(service, linMu), signIn(service, chenYu)]);
  const { data } = await lin('GET im/stranger-message/requests');
  const [request] = (data as { list: { requestId: bigint; requestMessage: string }[] }).list;
  const accepted = await lin(`POST im/stranger-message/request/${request?.requestId}/accept`, {});
  const { conversationId } = accepted.data as { conversationId: bigint };
  expect(await lin(`GET im/conversation/${conversationId}/messages/sync`)).toMatchObject({
    data: { list: [{ content: request?.requestMessage, senderNickname: '孙志远' }] },
  });

  await chen('POST im/friend/block', { targetUserId: String(demoPeople.liKai.id) });
  expect(await chen('GET im/stranger-message/requests')).toMatchObject({ data: { list: [] } });
  expect(await chen('GET im/friend/blocks')).toMatchObject({ data: { list: [{ userId: demoPeople.liKai.id }] } });
});
