import { randomBytes } from 'node:crypto';
import { type Call, type Endpoints, once } from '#local-service/core/family.ts';
import { found, refuse } from '#local-service/core/refusal.ts';
import type { Chat } from './chat.ts';
import type { Conversation, Member, Role, View } from './records.ts';
import { outranks } from './rights.ts';

interface Invite {
  readonly conversation: Conversation;
  readonly expiresAt: number;
  usesLeft: number;
}

const roleNames: Partial<Record<Role, string>> = { admin: '管理员', moderator: '协管员', member: '普通成员' };

/** Groups, who is in them, and who decides. */
export function groups({ users, clock, people, conversations, enter, enterTo }: Chat): Endpoints {
  const invites = new Map<string, Invite>();
  const namesOf = (...userIds: readonly bigint[]) => userIds.map((id) => users.get(id)?.profile.nickname).join('、');

  const friendsAmong = ({ user, body }: Call) => {
    const userIds = [...new Set(body.ids('memberUserIds'))];
    return userIds.every((id) => people.friendsOf(user.id).has(id)) ? userIds : refuse(403, '只能邀请自己的好友');
  };

  const memberIn = ({ conversation }: View, userId: bigint): Member => found(conversation.members.get(userId), '该用户不在群聊中');

  return {
    'POST im/group/create': (call) => {
      const title = call.body.text('title').trim() || refuse(400, '请填写群名称');
      const memberIds = friendsAmong(call);
      const group = conversations.open({ bridgeType: 'group', title }, [
        [call.user.id, 'owner'],
        ...memberIds.map((id) => [id, 'member'] as const),
      ]);
      conversations.tell(group, call.user.id, `${namesOf(call.user.id)}创建了群聊`);
      return { conversationId: group.id };
    },
    'POST im/conversation/:id/invite': (call) => {
      const { conversation } = enterTo('invite', call);
      const newIds = friendsAmong(call).filter((id) => !conversation.members.has(id));
      for (const id of newIds) conversations.join(conversation, id);
      if (newIds.length > 0) conversations.tell(conversation, call.user.id, `${namesOf(call.user.id)}邀请${namesOf(...newIds)}加入了群聊`);
    },

    'POST im/conversation/:id/invite-token': once('requestKey', (call) => {
      const { conversation } = enterTo('manage', call);
      const token = randomBytes(20).toString('hex');
      const expiresAt = call.body.number('expiresAt');
      invites.set(token, { conversation, expiresAt, usesLeft: call.body.number('maxUses') });
      return { token, expiresAt };
    }),
    'POST im/conversation/join-by-token': ({ user, body }) => {
      const invite = invites.get(body.text('token'));
      if (!invite || invite.expiresAt < clock.now()) return refuse(404, '邀请口令无效或已过期');
      const { conversation } = invite;
      if (conversation.members.has(user.id)) return { conversationId: conversation.id, alreadyMember: true };
      if (invite.usesLeft === 0) refuse(409, '邀请口令已达使用次数上限');
      invite.usesLeft -= 1;
      conversations.join(conversation, user.id);
      conversations.tell(conversation, user.id, `${namesOf(user.id)}通过邀请口令加入了群聊`);
      return { conversationId: conversation.id, alreadyMember: false };
    },

    'POST im/conversation/:id/leave': (call) => {
      const { conversation, member } = enter(call);
      if (conversation.bridgeType !== 'group') refuse(403, '只能退出群聊');
      if (member.role === 'owner') refuse(409, '群主需先转让群主，才能退出群聊');
      conversations.tell(conversation, member.userId, `${namesOf(member.userId)}退出了群聊`);
      conversation.members.delete(member.userId);
    },
    'POST im/conversation/:id/member/:userId/remove': (call) => {
      const view = enterTo('removeMembers', call);
      const { conversation, member } = view;
      const removed = memberIn(view, call.path.id('userId'));
      if (!outranks(member, removed)) refuse(403, '只能移出角色低于自己的成员');
      conversations.tell(conversation, member.userId, `${namesOf(member.userId)}将${namesOf(removed.userId)}移出了群聊`);
      conversation.members.delete(removed.userId);
    },
    'POST im/conversation/:id/member/:userId/role': (call) => {
      const view = enterTo('manageRoles', call);
      const member = memberIn(view, call.path.id('userId'));
      const role = call.body.text('role') as Role;
      const roleName = roleNames[role] ?? refuse(400, '群角色无效');
      if (member.role === 'owner') refuse(403, '群主的角色不能更改');
      member.role = role;
      conversations.tell(view.conversation, call.user.id, `${namesOf(member.userId)}被设为${roleName}`);
      return { userId: member.userId, role };
    },
    'POST im/conversation/:id/owner/transfer': (call) => {
      const view = enterTo('manageRoles', call);
      const newOwner = memberIn(view, call.body.id('newOwnerUserId'));
      view.member.role = 'member';
      newOwner.role = 'owner';
      conversations.tell(view.conversation, call.user.id, `${namesOf(newOwner.userId)}成为新的群主`);
    },
  };
}
