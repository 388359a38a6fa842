import { beforeEach, describe, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { invitationOpenTarget, toContactInvitation, toContactRequest } from './contactRecords.ts';
import { contactsApi } from './contactsApi.ts';

beforeEach(() => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' }));

/** Answers each path that ends as a key says with its data. */
const answering = (answers: Readonly<Record<string, unknown>>) =>
  serve(({ path }) => json({ code: 0, data: Object.entries(answers).find(([end]) => path.endsWith(end))?.[1] ?? {} }));

const bodyOf = ({ body }: Call) => JSON.parse(body);

describe('before anything is sent', () => {
  test.each([
    ['an id beyond all ids', () => contactsApi.profile('9223372036854775808'), '业务编号超出有效范围'],
    ['an id that is none', () => contactsApi.openFriendConversation('012'), '业务编号无效'],
    ['a blank search', () => contactsApi.search({ type: 'nickname', keyword: ' ' }), '请输入手机号或昵称'],
    ['a number that is no mobile', () => contactsApi.search({ type: 'phone', keyword: '12345678901' }), '请输入正确的11位手机号'],
    ['a group of nobody', () => contactsApi.createGroup({ title: '组', memberUserIds: [] }), '请输入群名称并选择至少一位好友'],
    ['a token that is none', () => contactsApi.joinGroupByToken('a'.repeat(300)), '请输入有效的群邀请码或邀请链接'],
    [
      'a report that is too long',
      () => contactsApi.reportUser({ targetId: '5', conversationId: '6', requestKey: 'k', description: '字'.repeat(2_001) }),
      '请填写1至2000字的举报说明',
    ],
  ])('%s is refused', async (_name, call, message) => {
    const calls = serve(() => json({}));
    await expect(call()).rejects.toThrow(message);
    expect(calls).toEqual([]);
  });
});

test('friends come alone or with requests; an answer without them is no empty list', async () => {
  answering({ 'im/friends': [{ friendUserId: 5, remark: '王' }] });
  const { friends } = await contactsApi.overview();
  expect(friends).toMatchObject([{ key: '5', name: '王', subtitle: '好友', relationLabel: '发消息', canChat: true }]);
  answering({ 'im/friends': { list: [] } });
  await expect(contactsApi.overview()).rejects.toThrow('好友列表格式不完整，请重新读取');
});

test('a row that names nobody and a person who has left cost the others nothing', async () => {
  answering({ 'im/friends': { friends: [{ nickname: '无编号' }, { userId: 5 }], pendingRequests: [{}] } });
  expect(await contactsApi.overview()).toMatchObject({ friends: [{ key: '5' }], pendingRequests: [] });
  serve(({ path }) => {
    if (path.endsWith('8/profile-card')) return json({ code: 404, msg: '用户不存在' });
    const hits = [{ userId: 8, nickname: '王岚' }, { userId: 9, nickname: '王可' }, { nickname: '王' }];
    return json({ code: 0, data: path.endsWith('user/search') ? hits : path.endsWith('card') ? { friendRelation: 'none' } : [] });
  });
  expect(await contactsApi.search({ type: 'nickname', keyword: '王' })).toMatchObject([
    { name: '王岚', relationLabel: '账号已注销', canRequest: false, subtitle: '' },
    { name: '王可', relationLabel: '添加', canRequest: true, subtitle: '' },
  ]);
});

test('a block list may be empty but not missing', async () => {
  answering({ 'friend/blocks': { rows: [] } });
  expect(await contactsApi.blocks()).toEqual([]);
  answering({ 'friend/blocks': { items: [{ blockedUserId: 5, friendRelation: 'friends' }] } });
  expect(await contactsApi.blocks()).toMatchObject([{ key: '5', relation: 'blocked', canChat: false }]);
  answering({ 'friend/blocks': {} });
  await expect(contactsApi.blocks()).rejects.toThrow('黑名单格式不完整，请重新读取');
});

test.each([
  [{ userId: 7 }, 'self', '本人', 'nothing'],
  [{ userId: 5, friendRelation: 'friends' }, 'blocked', '不可添加', 'nothing'],
  [{ userId: 6 }, 'none', '添加', 'canRequest'],
  [{ userId: 6, relation: 'incoming_pending' }, 'incoming_pending', '待你处理', 'canProcessRequest'],
  [{ userId: 6, relation: 'friends', accountClosed: 1 }, 'friends', '账号已注销', 'nothing'],
  [{ userId: 6, relation: 'colleague' }, 'other', '', 'nothing'],
])('the profile %j', async (card, relation, relationLabel, allowed) => {
  answering({ 'profile-card': card, 'friend/blocks': [{ userId: 5 }] });
  const person = await contactsApi.profile(String(card.userId));
  expect(person).toMatchObject({ relation, relationLabel });
  const can = Object.entries(person).filter(([name, value]) => name.startsWith('can') && value);
  expect(can.map(([name]) => name)).toEqual(allowed === 'nothing' ? [] : [allowed]);
});

test('one hit of a search comes as a record', async () => {
  answering({ 'user/search': { userId: 6, nickname: '林沐', friendRelation: 'none' } });
  expect(await contactsApi.search({ type: 'nickname', keyword: '林' })).toMatchObject([{ key: '6', name: '林沐' }]);
});

test('collaborators are completed from their profiles, six at a time, and keep their order', async () => {
  const rows = Array.from({ length: 15 }, (_, index) => ({ userId: index + 20, nodeTitle: index ? '' : '英文稿' }));
  let [reading, most] = [0, 0];
  const calls = serve(async ({ path }) => {
    if (path.endsWith('collaborators')) return json({ code: 0, data: rows });
    if (path.endsWith('blocks')) return json([]);
    reading += 1;
    most = Math.max(most, reading);
    const id = Number(path.split('/').at(-2));
    await new Promise((end) => setTimeout(end, id % 3));
    reading -= 1;
    return json({ code: 0, data: { nickname: `第${id}位`, friendRelation: 'friends' } });
  });
  const people = await contactsApi.collaborators();
  expect(people.map(({ name }) => name)).toEqual(rows.map(({ userId }) => `第${userId}位`));
  expect(people.slice(0, 2).map(({ subtitle }) => subtitle)).toEqual(['英文稿', '任务协作者']);
  expect([most, calls.length]).toEqual([6, 17]);
});

test('a reading that began for one account does not go on for the next', async () => {
  const calls = serve(({ path }) => {
    if (path.endsWith('blocks')) saveSignInSession({ accessToken: 'b', refreshToken: 'r', userId: '8' });
    return json([{ userId: 5 }]);
  });
  await expect(contactsApi.collaborators()).rejects.toThrow('账号会话已变化，请重新操作');
  expect(calls).toHaveLength(2);
});

test('friends can be invited into a project once each, and only open accounts', async () => {
  const friends = [
    { userId: 5, name: '旧名' },
    { userId: 7 },
    { userId: 6, accountClosed: true },
    { userId: 9 },
    { userId: 5, name: '新名' },
  ];
  answering({ 'im/friends': { friends } });
  expect((await contactsApi.projectCandidates()).map(({ name }) => name)).toEqual(['新名', '用户9']);
});

test('a group is joined by a link, its token, or a text around it', async () => {
  const token = 'k7'.repeat(20);
  const calls = answering({ 'join-by-token': { joinStatus: 'pending', convId: 5 } });
  expect(await contactsApi.joinGroupByToken(`https://t.test/join?id=${'x'.repeat(40)}&inviteToken=${token}`)).toMatchObject({
    conversationId: '5',
    pendingApproval: true,
  });
  await contactsApi.joinGroupByToken(`join with ${token} now`);
  expect(calls.map((call) => bodyOf(call).token)).toEqual([token, token]);
});

test('a report has a number, and names the command it belongs to', async () => {
  const calls = answering({ 'im/report': { reportNo: 88 } });
  const report = { targetId: '5', conversationId: '6', description: ' 骚扰 ', requestKey: 'k' };
  expect(await contactsApi.reportUser(report, { requestId: 'r-1' })).toBe('88');
  expect([bodyOf(calls[0]!), calls[0]!.headers.get('X-Request-Id')]).toEqual([
    { ...report, description: '骚扰', targetType: 'user', reasonCode: 'other' },
    'r-1',
  ]);
  answering({});
  await expect(contactsApi.reportUser(report)).rejects.toThrow('举报回执异常');
});

test('requests can be answered while they are pending', () => {
  const row = { id: 1, senderUserId: 5 };
  expect(toContactRequest('message')(row)).toMatchObject({
    name: '用户5',
    subtitle: '希望与你发起会话',
    statusLabel: '待处理',
    allowedActions: ['accept', 'reject'],
  });
  const accepted = { ...row, status: 'accepted' };
  expect([toContactRequest('friend')(accepted), toContactRequest('message')(accepted)]).toMatchObject([
    { statusLabel: '已通过', allowedActions: [] },
    { statusLabel: '已加入', allowedActions: [] },
  ]);
});

test.each([
  ['projects', { taskId: 5, convId: 6, status: 'accepted' }, '/messages?conversation=6'],
  ['projects', { taskId: 5, status: 'accepted' }, '/tasks/5'],
  ['projects', { taskId: 5, convId: 6, status: 'pending' }, undefined],
  ['appointments', { appointmentId: 5, status: 'accepted' }, undefined],
] as const)('an invitation to %s %j leads to %s', (kind, row, path) => {
  const invitation = toContactInvitation(kind)({ id: 1, inviterUserId: 8, createTime: '2025-05-01', ...row });
  expect(invitation.subtitle).toBe('邀请人 8 · 2025-05-01');
  expect(invitationOpenTarget(invitation)).toBe(path);
});
