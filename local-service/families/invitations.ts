import { timeText } from '#local-service/core/clock.ts';
import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import { found, refuse } from '#local-service/core/refusal.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { account } from './account/account.ts';
import { iconReview, projectSpace } from './im/demo/talks.ts';
import { im } from './im/im.ts';
import type { Business } from './im/records.ts';
import { tasks } from './tasks/tasks.ts';

interface Invitation {
  readonly id: bigint;
  readonly business: Business;
  readonly inviterId: bigint;
  readonly inviteeId: bigint;
  readonly at: number;
  status: 'pending' | 'accepted' | 'rejected' | 'left';
}

const hour = 3_600_000;

const toProject = { noticeTitle: '你被邀请参与内部项目', refBizType: 'task_invitation' } as const;
const toAppointment = { noticeTitle: '你被邀请加入预约群', refBizType: 'im_invitation' } as const;

/** Invitations into private projects and appointments. Who accepts joins their conversation. */
export function invitations({ users, clock, newId, inHistory, family }: Core) {
  const { conversations } = family(im).chat;
  const { notify } = family(account);
  const all: Invitation[] = [];

  function invite(inviterId: bigint, inviteeId: bigint, business: Business) {
    all.unshift({ id: newId(), business, inviterId, inviteeId, at: clock.now(), status: 'pending' });
    const noticeBody = `${users.get(inviterId)?.profile.nickname}邀请你参与「${business.title}」。`;
    notify(inviteeId, { ...(business.type === 'task' ? toProject : toAppointment), noticeBody });
  }
  const now = clock.now();
  inHistory(now - 90 * hour, () => invite(demoUsers.wangLan.id, demoUsers.linMu.id, iconReview));
  inHistory(now - 20 * hour, () => {
    invite(demoUsers.zhouYining.id, demoUsers.linMu.id, projectSpace);
    invite(demoUsers.zhouYining.id, demoUsers.chenYu.id, projectSpace);
  });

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
      invitation.status = after;
      const conversation = conversations.about(type, entityId);
      if (conversation && after === 'accepted') {
        conversations.join(conversation, user.id);
        conversations.tell(conversation, user.id, `${user.profile.nickname}接受邀请，加入了会话`);
      }
      if (type === 'task') family(tasks).setMember(entityId, user.id, after === 'accepted');
      if (after === 'left') conversation?.members.delete(user.id);
      return row(invitation);
    };

  const endpoints: Endpoints = {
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
