import { expect, test } from 'vitest';
import { toConversationDetail, toConversationList } from './conversations.ts';
import { groupRoleLabel, mayChangeRole, mayInvite, mayPin, mayRemoveMember } from './memberRoles.ts';

const group = (viewerRole: string, more: object = {}) =>
  toConversationDetail(
    {
      bridgeType: 'group',
      viewerUserId: 1,
      viewerRole,
      groupCapabilities: { manageRoles: true, removeMembers: true },
      members: ['admin', 'Owner', 'admin', 'moderator', 'member', 'guest'].map((role, index) => ({ userId: index + 1, role })),
      ...more,
    },
    toConversationList([{ id: 5, type: 'group' }])[0]!,
  );

test.each([
  // viewer, whom they may remove, whose role they may change; 1 is the viewer
  ['owner', group('OWNER'), '3 4 5', '3 4 5 6'],
  ['admin', group('admin'), '4 5', '3 4 5 6'],
  ['moderator', group('moderator'), '5', '3 4 5 6'],
  ['member', group('member'), '', '3 4 5 6'],
  ['somebody without a role word', group(''), '', '3 4 5 6'],
  ['owner of a closed group', group('owner', { readOnly: true }), '', ''],
  ['owner of another kind of conversation', group('owner', { bridgeType: 'task' }), '', ''],
  ['owner without the rights', group('owner', { groupCapabilities: {} }), '', ''],
])('%s', (_viewer, detail, removable, changeable) => {
  const ids = (may: typeof mayRemoveMember) =>
    detail.members
      .filter((member) => may(detail, member))
      .map(({ userId }) => userId)
      .join(' ');
  expect([ids(mayRemoveMember), ids(mayChangeRole)]).toEqual([removable, changeable]);
});

test('groups are open to invitations, tasks only by those who lead them', () => {
  const task = toConversationList([{ id: 5, type: 'task' }])[0]!;
  const inTask = (viewerRole: string) => toConversationDetail({ viewerRole }, task);
  expect([group('member'), group('member', { readOnly: true }), inTask('Admin'), inTask('member')].map(mayInvite)).toEqual([
    true,
    false,
    true,
    false,
  ]);
  expect([' Moderator', 'owner', 'guest'].map(groupRoleLabel)).toEqual(['协管员', '群主', '成员']);
});

test('only those who lead a conversation change what is pinned there, while it is open', () => {
  const viewers = [
    group('owner'),
    group('Manager'),
    group('member', { canManageMembers: true }),
    group('member'),
    group('owner', { readOnly: true }),
  ];
  expect(viewers.map(mayPin)).toEqual([true, true, true, false, false]);
});
