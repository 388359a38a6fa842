import type { AppointmentInvitation } from '#web/features/capability-appointment/appointmentRecords.ts';
import { capabilityAppointmentApi } from '#web/features/capability-appointment/capabilityAppointmentApi.ts';
import { confirmWrite } from '#web/shared/commands/confirmWrite.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';

const { acceptInvitation, rejectInvitation, leaveInvitation, getMyInvitations } = capabilityAppointmentApi;

const answers = {
  accept: { send: acceptInvitation, status: 'accepted', done: '已接受邀请，但服务端未返回会话编号，请到消息中心确认预约群。' },
  reject: { send: rejectInvitation, status: 'rejected', done: '已拒绝该预约群邀请，服务端已记录本次响应。' },
  leave: { send: leaveInvitation, status: 'left', done: '已退出该预约群，预约双方仍留在群内继续履约。' },
};
export type InvitationAnswer = keyof typeof answers;

const failed = '邀请处理失败，请刷新后重试。';

/** Names what is on its way to the service. */
export const answerName = ({ id }: AppointmentInvitation, action: InvitationAnswer): string => `${action} ${id}`;

/** Answers invitations into the group chats of appointments, one at a time. */
export function createInvitationController() {
  const { perform, ...controller } = createRecordController({ read: async () => undefined, fallback: failed });
  return {
    ...controller,
    /** Gives the chat that the user has joined, empty when there is none; nothing when it has failed. */
    async answer(invitation: AppointmentInvitation, action: InvitationAnswer): Promise<string | undefined> {
      const { send, status, done } = answers[action];
      const isAnswered = (seen: AppointmentInvitation) => seen.id === invitation.id && seen.status === status;
      const seen = await perform({
        name: answerName(invitation, action),
        content: newRequestId(),
        send: (requestId) =>
          confirmWrite({
            send: () => send(invitation.appointmentId, requestId),
            readBack: () => getMyInvitations(status),
            confirms: (invitations) => invitations.some(isAnswered),
            mismatchText: failed,
          }),
        done: (invitations) => (chatIn(invitations.find(isAnswered)) ? '' : done),
        refused: failed,
        rereads: [],
      });
      return seen && chatIn(seen.find(isAnswered));
    },
  };
}

const chatIn = (answered: AppointmentInvitation | undefined): string => (answered?.status === 'accepted' ? answered.conversationId : '');
