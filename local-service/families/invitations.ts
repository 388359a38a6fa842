import { hour, timeText } from '#local-service/core/clock.ts';
import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import { foundIn, refuse } from '#local-service/core/refusal.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { account } from './account/account.ts';
import { appointments } from './capabilities/appointments.ts';
import { isEnded } from './capabilities/bookings.ts';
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

  function appointmentFacts(appointmentId: bigint) {
    const { state, requesterId, providerId, expectedTime } = family(appointments).appointmentOf(appointmentId);
    return { appointmentId, appointmentStatus: state, requesterUserId: requesterId, providerUserId: providerId, expectedTime };
  }

  const row = ({ id, business, inviterId, inviteeId, round, at, answeredAt, status }: Invitation) => ({
    id,
    ...(business.type === 'task' ? { taskId: business.id } : appointmentFacts(business.id)),
    title: business.title,
    inviterUserId: inviterId,
    inviterName: users.get(inviterId)?.profile.nickname,
    inviteeUserId: inviteeId,
    inviteeName: users.get(inviteeId)?.profile.nickname,
    inviteRound: round,
    createTime: timeText(at),
    respondedAt: answeredAt && timeText(answeredAt),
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

  function expectOpen(type: string, id: bigint) {
    if (type === 'task' && family(tasks).taskOf(id).stage !== 'published') refuse(409, '项目已结束，不能再加入');
    if (type === 'appointment' && isEnded(family(appointments).appointmentOf(id))) refuse(409, '预约已结束，不能再加入');
  }

  const answer =
    (type: string, before: Invitation['status'], after: Invitation['status']) =>
    ({ user, path }: Call) => {
      const entityId = path.id('id');
      const invitation = foundIn(to(user.id, type), ({ business }) => business.id === entityId, '邀请不存在');
      if (invitation.status !== before) refuse(409, '邀请状态已变化，请刷新');
      if (after === 'accepted') expectOpen(type, entityId);
      if (type === 'task' && after === 'accepted') family(tasks).join(entityId, user.id);
      if (type === 'task' && after === 'left') family(tasks).leave(entityId, user.id);
      Object.assign(invitation, { status: after, answeredAt: clock.now() });
      const conversation = conversations.about(type, entityId);
      if (conversation && after === 'accepted') {
        conversations.join(conversation, user.id);
        conversations.tell(conversation, user.id, `${user.profile.nickname}接受邀请，加入了会话`);
      }
      if (after === 'left') conversation?.members.delete(user.id);
      return row(invitation);
    };

  /** The private project that the path names, while its publisher can invite people. */
  function projectIn({ user, path }: Call) {
    const task = family(tasks).publishedBy(user, path.id('id'));
    return task.mode === 'private_project' && task.stage === 'published' ? task : refuse(403, '仅本人进行中的内部项目可以邀请成员');
  }

  type Group = 'invited' | 'alreadyMember' | 'duplicated' | 'notFriend';

  /** Invites whom the request names, and says who was there or was asked before. */
  function inviteAll(
    { user, body }: Call,
    business: Business,
    isMember: (userId: bigint) => boolean,
    mayCome: (userId: bigint) => boolean,
  ) {
    const invitees = new Set(body.ids('inviteeUserIds'));
    if (invitees.size === 0 || invitees.size > 50 || invitees.has(user.id)) refuse(400, '请选择 1 至 50 位好友');
    const isWaiting = (userId: bigint) => about(business).some(({ inviteeId, status }) => inviteeId === userId && status === 'pending');
    const groups: Record<Group, bigint[]> = { invited: [], alreadyMember: [], duplicated: [], notFriend: [] };
    for (const userId of invitees) {
      if (isMember(userId)) groups.alreadyMember.push(userId);
      else if (isWaiting(userId)) groups.duplicated.push(userId);
      else groups[mayCome(userId) ? 'invited' : 'notFriend'].push(userId);
    }
    for (const userId of groups.invited) invite(user.id, userId, business);
    // The client keeps the digits of long ids in fields, but not in lists.
    return Object.fromEntries(Object.entries(groups).map(([name, userIds]) => [name, userIds.map(String)]));
  }

  function listOf({ query }: Call, business: Pick<Business, 'type' | 'id'>) {
    const status = query.text('status', null);
    return {
      list: about(business)
        .filter((invitation) => !status || invitation.status === status)
        .map(row),
    };
  }

  const endpoints: Endpoints = {
    'POST task/:id/invitations': (call) => {
      const { id, title, publisherId, memberIds } = projectIn(call);
      const business = { type: 'task', id, title, status: '履约中' };
      const groups = inviteAll(
        call,
        business,
        (userId) => memberIds.has(userId),
        (userId) => people.friendsOf(publisherId).has(userId),
      );
      return { taskId: id, ...groups };
    },
    'GET task/:id/invitations': (call) => listOf(call, { type: 'task', id: family(tasks).publishedBy(call.user, call.path.id('id')).id }),
    'POST capability/appointment/:id/invitations': (call) => {
      const appointment = family(appointments).appointmentFor(call.user.id, call.path.id('id'));
      const group = conversations.about('appointment', appointment.id);
      if (!group || isEnded(appointment)) return refuse(409, '预约群未开放，暂不能邀请成员');
      const unknown = call.body.ids('inviteeUserIds').filter((userId) => !users.has(userId));
      if (unknown.length > 0) refuse(404, `没有找到用户 ${unknown.join('、')}，请核对用户 ID`);
      return inviteAll(
        call,
        appointment.order.about,
        (userId) => group.members.has(userId),
        () => true,
      );
    },
    'GET capability/appointment/:id/invitations': (call) =>
      listOf(call, { type: 'appointment', id: family(appointments).appointmentFor(call.user.id, call.path.id('id')).id }),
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
