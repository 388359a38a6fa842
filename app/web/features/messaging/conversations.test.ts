import { expect, test } from 'vitest';
import { memberNameMap, toConversationDetail, toConversationList, toFriendList } from './conversations.ts';

const only = (row: object) => toConversationList([{ id: 5, ...row }])[0]!;

test('an inbox is found where the service puts it, one level deep', () => {
  const row = { convId: '9007199254740993' };
  const ids = (answer: unknown) => toConversationList(answer).map(({ id }) => id);
  expect([[row], { list: [row, {}, null] }, { data: [row] }, { data: { list: [row] } }].map(ids)).toEqual([
    ['9007199254740993'],
    ['9007199254740993'],
    ['9007199254740993'],
    [],
  ]);
});

test.each([
  [{ bridgeType: 'HEALTH_group' }, 'health', true],
  [{ type: 'group', bizType: 'task' }, 'group', true],
  [{ bizType: 'private_project' }, 'task', true],
  [{ bridgeType: 'system_notice' }, 'system', false],
  [{ bridgeType: 'friend' }, 'direct', true],
  [{ id: '-3' }, 'direct', false],
  [{ readOnly: 1 }, 'direct', false],
])('the conversation %j', (row, kind, canChat) => {
  expect(only(row)).toMatchObject({ kind, canChat });
});

test.each([
  [{ unreadCount: null, unread: 5 }, 0],
  [{ unread: 5 }, 5],
  [{ unreadCount: '2.5' }, 3],
  [{ unreadCount: 'many', unread: -1 }, 0],
])('the unread count of %j', (row, count) => {
  expect(only(row).unreadCount).toBe(count);
});

test('a row has a title and a last message whatever it leaves out', () => {
  expect(only({})).toMatchObject({ title: '会话 #5', summary: '暂无消息', pinned: false });
  expect(only({ title: '接待', customerName: '王女士', cloudFde: 'true', pinned: 'TRUE' })).toMatchObject({
    title: '王女士',
    pinned: false,
  });
  expect(only({ lastMessage: { preview: '已上传' }, lastContent: '旧' }).summary).toBe('已上传');
});

test.each([
  [{ businessType: 'capability_appointment', businessId: 3 }, '/appointments/3'],
  [{ bizType: 'order', bizId: 3, appointmentId: 4 }, '/appointments/4'],
  [{ objectType: 'task_dispute', objectId: 3 }, '/disputes/3'],
  [{ taskId: 'a/b' }, '/tasks/a%2Fb'],
  [{ contextType: 'service', capabilityId: 3 }, '/capabilities/3'],
  [{ contextType: 'weather', bizId: 3 }, undefined],
])('the business of %j', (context, route) => {
  expect(only({ businessContext: context }).businessContext).toMatchObject({ title: '关联业务', route });
  expect(only(context).businessContext?.route).toBe(route);
});

test('a detail falls back on the summary for what the answer leaves out', () => {
  const summary = only({ title: '项目群', pinned: true, muted: true, unreadCount: 3, taskId: 8 });
  expect(toConversationDetail(null, summary)).toMatchObject({
    ...summary,
    viewerRole: '成员',
    readOnly: false,
    members: [],
    allowedReactionCodes: ['like', 'heart', 'laugh', 'thanks'],
  });
  const detail = toConversationDetail(
    {
      title: '新名字',
      pinned: false,
      muted: null,
      memberCount: 1,
      members: [{ userId: 42, nickname: '陈屿' }, { memberUserId: '43', role: 'owner' }, { nickname: '无名' }],
      allowedReactionCodes: 'like, thanks',
      groupCapabilities: { manageRoles: true, removeMembers: 'true' },
    },
    summary,
  );
  expect(detail).toMatchObject({
    title: '新名字',
    pinned: false,
    muted: true,
    memberCount: 2,
    allowedReactionCodes: ['like', 'thanks'],
    businessContext: { route: '/tasks/8' },
  });
  expect(detail.groupCapabilities).toEqual({ manageRoles: true });
  expect(detail.members.map(({ userId, role }) => [userId, role])).toEqual([
    ['42', 'member'],
    ['43', 'owner'],
  ]);
  expect([...memberNameMap(detail.members)]).toEqual([['42', '陈屿']]);
});

test('a friend without an id is nobody', () => {
  const friends = toFriendList({ friends: [{ name: '甲' }, { peerUserId: 7 }, { friendUserId: 8, nickName: '乙' }] });
  expect(friends.map(({ id, name }) => [id, name])).toEqual([
    ['7', '联系人 2'],
    ['8', '乙'],
  ]);
});
