import { timeText } from '#local-service/core/clock.ts';
import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import { found, refuse } from '#local-service/core/refusal.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { account } from './account/account.ts';
import { iconReview, projectSpace } from './im/demo/talks.ts';
import { im } from './im/im.ts';
import type { Business } from './im/records.ts';
import { demoTasks } from './tasks/demo/stories.ts';
import { tasks } from './tasks/tasks.ts';

interface Invitation {
  readonly id: bigint;
  readonly business: Business;
  readonly inviterId: bigint;
  readonly inviteeId: bigint;
  readonly at: number;
  /** Counts the invitations of this person to the same thing. */
  readonly round: number;
  status: 'pending' | 'accepted' | 'rejected' | 'left';
  answeredAt?: number;
}

const hour = 3_600_000;

const toProject = { noticeTitle: '你被邀请参与内部项目', refBizType: 'task_invitation' } as const;
const toAppointment = { noticeTitle: '你被邀请加入预约群', refBizType: 'im_invitation' } as const;

/** Invitations into private projects and appointments. Who accepts joins their conversation. */
export function invitations({ users, clock, newId, inHistory, family }: Core) {
  const { conversations, people } = family(im).chat;
  const { notify } = family(account);
  const all: Invitation[] = [];

  const about = ({ type, id }: Pick<Business, 'type' | 'id'>) => all.filter(({ business }) => business.type === type && business.id === id);

  function invite(inviterId: bigint, inviteeId: bigint, business: Business) {
    const round = about(business).filter((earlier) => earlier.inviteeId === inviteeId).length + 1;
    all.unshift({ id: newId(), business, inviterId, inviteeId, round, at: clock.now(), status: 'pending' });
    const noticeBody = `${users.get(inviterId)?.profile.nickname}邀请你参与「${business.title}」。`;
    notify(inviteeId, { ...(business.type === 'task' ? toProject : toAppointment), noticeBody });
  }
  const now = clock.now();
  inHistory(now - 90 * hour, () => invite(demoUsers.wangLan.id, demoUsers.linMu.id, iconReview));
  inHistory(now - 20 * hour, () => {
    invite(demoUsers.zhouYining.id, demoUsers.linMu.id, projectSpace);
    invite(demoUsers.zhouYining.id, demoUsers.chenYu.id, projectSpace);
  });

  // Two have joined the project, one did not want to, and one has not answered yet.
  const { id, title } = demoTasks.teamArticles;
  inHistory(now - 190 * hour, () => {
    for (const { id: inviteeId } of [demoUsers.chenYu, demoUsers.zhaoKe, demoUsers.wangLan, demoUsers.zhouYining]) {
      invite(demoUsers.linMu.id, inviteeId, { type: 'task', id, title, status: '履约中' });
    }
  });
  const answers = new Map<bigint, Invitation['status']>([
    [demoUsers.chenYu.id, 'accepted'],
    [demoUsers.zhaoKe.id, 'accepted'],
    [demoUsers.wangLan.id, 'rejected'],
  ]);
  for (const invitation of about({ type: 'task', id })) {
    const status = answers.get(invitation.inviteeId);
    if (status) Object.assign(invitation, { status, answeredAt: invitation.at + 2 * hour });
  }

  const to = (userId: bigint, type: string) => all.filter(({ business, inviteeId }) => business.type === type && inviteeId === userId);

  const row = ({ id, business, inviterId, at, status }: Invitation) => ({
    id,
    [business.type === 'task' ? 'taskId' : 'appointmentId']: business.id,
    title: business.title,
    inviterUserId: inviterId,
    inviterName: users.get(inviterId)?.profile.nickname,
    createTime: timeText(at),
    inviteStatus: status,
    conversationId: status === 'accepted' ? conversations.about(business.type, business.id)?.id : undefined,
  });

  const mine =
    (type: string) =>
    ({ user, query }: Call) => {
      const status = query.text('status', null);
      return {
        list: to(user.id, type)
          .map(row)
          .filter(({ inviteStatus }) => !status || inviteStatus === status),
      };
    };

  const answer =
    (type: string, before: Invitation['status'], after: Invitation['status']) =>
    ({ user, path }: Call) => {
      const entityId = path.id('id');
      const invitation = found(
        to(user.id, type).find(({ business }) => business.id === entityId),
        '邀请不存在',
      );
      if (invitation.status !== before) refuse(409, '邀请状态已变化，请刷新');
      if (type === 'task' && after === 'accepted' && family(tasks).taskOf(entityId).stage !== 'published')
        refuse(409, '项目已结束，不能再加入');
      Object.assign(invitation, { status: after, answeredAt: clock.now() });
      const conversation = conversations.about(type, entityId);
      if (conversation && after === 'accepted') {
        conversations.join(conversation, user.id);
        conversations.tell(conversation, user.id, `${user.profile.nickname}接受邀请，加入了会话`);
      }
      if (type === 'task') family(tasks).setMember(entityId, user.id, after === 'accepted');
      if (after === 'left') conversation?.members.delete(user.id);
      return row(invitation);
    };

  /** The private project that the path names, while its publisher can invite people. */
  function projectIn({ user, path }: Call) {
    const task = family(tasks).publishedBy(user, path.id('id'));
    return task.mode === 'private_project' && task.stage === 'published' ? task : refuse(403, '仅本人进行中的内部项目可以邀请成员');
  }

  const endpoints: Endpoints = {
    'POST task/:id/invitations': (call) => {
      const { id, title, publisherId, memberIds } = projectIn(call);
      const invitees = new Set(call.body.ids('inviteeUserIds'));
      if (invitees.size === 0 || invitees.size > 50 || invitees.has(publisherId)) refuse(400, '请选择 1 至 50 位好友');
      const known = about({ type: 'task', id });
      const isWaiting = (userId: bigint) => known.some(({ inviteeId, status }) => inviteeId === userId && status === 'pending');
      const groupOf = (userId: bigint) => {
        if (memberIds.has(userId)) return 'alreadyMember';
        if (isWaiting(userId)) return 'duplicated';
        return people.friendsOf(publisherId).has(userId) ? 'invited' : 'notFriend';
      };
      const groups = { invited: [], alreadyMember: [], duplicated: [], notFriend: [] } as Record<ReturnType<typeof groupOf>, bigint[]>;
      for (const userId of invitees) groups[groupOf(userId)].push(userId);
      for (const userId of groups.invited) invite(publisherId, userId, { type: 'task', id, title, status: '履约中' });
      // The client keeps the digits of long ids in fields, but not in lists.
      const inText = Object.entries(groups).map(([name, userIds]) => [name, userIds.map(String)]);
      return { taskId: id, ...Object.fromEntries(inText) };
    },
    'GET task/:id/invitations': (call) => {
      const status = call.query.text('status', null);
      return {
        list: about({ type: 'task', id: family(tasks).publishedBy(call.user, call.path.id('id')).id })
          .filter((invitation) => !status || invitation.status === status)
          .map((invitation) => ({
            ...row(invitation),
            inviteeUserId: invitation.inviteeId,
            inviteeName: users.get(invitation.inviteeId)?.profile.nickname,
            inviteRound: invitation.round,
            respondedAt: invitation.answeredAt && timeText(invitation.answeredAt),
          })),
      };
    },
    'GET task/invitations/mine': mine('task'),
    'POST task/:id/invitations/accept': answer('task', 'pending', 'accepted'),
    'POST task/:id/invitations/reject': answer('task', 'pending', 'rejected'),
    'POST task/:id/invitations/leave': answer('task', 'accepted', 'left'),
    'GET capability/appointment/invitations/mine': mine('appointment'),
    'POST capability/appointment/:id/invitations/accept': answer('appointment', 'pending', 'accepted'),
    'POST capability/appointment/:id/invitations/reject': answer('appointment', 'pending', 'rejected'),
    'POST capability/appointment/:id/invitations/leave': answer('appointment', 'accepted', 'left'),
  };
  return { endpoints, control: { invite } };
}
