import type { AppointmentInvitation } from '#web/features/capability-appointment/appointmentRecords.ts';
import { capabilityAppointmentApi } from '#web/features/capability-appointment/capabilityAppointmentApi.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { failureText } from '#web/shared/commands/failure.ts';
import { currentUserId, newRequestId } from '#web/shared/session/sessionStore.ts';

const { acceptInvitation, rejectInvitation, leaveInvitation } = capabilityAppointmentApi;
const withoutChat = () => ({ conversationId: '' });

const answers = {
  accept: { send: acceptInvitation, status: 'accepted', done: '已接受邀请，但服务端未返回会话编号，请到消息中心确认预约群。' },
  reject: {
    send: (id: BusinessId, requestId: string) => rejectInvitation(id, requestId).then(withoutChat),
    status: 'rejected',
    done: '已拒绝该预约群邀请，服务端已记录本次响应。',
  },
  leave: {
    send: (id: BusinessId, requestId: string) => leaveInvitation(id, requestId).then(withoutChat),
    status: 'left',
    done: '已退出该预约群，预约双方仍留在群内继续履约。',
  },
};
export type InvitationAnswer = keyof typeof answers;

interface Answered {
  /** Of the chat that the user has joined; empty when there is none. */
  readonly conversationId: string;
}

interface InvitationState {
  /** What is on its way to the service. */
  readonly busy?: { readonly appointmentId: BusinessId; readonly action: InvitationAnswer } | undefined;
  readonly notice: string;
  readonly error: string;
}

/** Answers invitations into the group chats of appointments, one at a time. */
export function createInvitationDesk() {
  const actor = currentUserId();
  const { getState, subscribe, update, run, stop } = createControllerFrame<InvitationState>({
    initial: { notice: '', error: '' },
    isCurrent: () => currentUserId() === actor,
  });
  return {
    getState,
    subscribe,
    stop,
    /** The list is read again: what was refused before may look different now. */
    forgetError: () => update((state) => ({ ...state, error: '' })),
    /** Gives the chat that the user has joined, if any; nothing when it has failed. */
    async answer(invitation: AppointmentInvitation, action: InvitationAnswer): Promise<Answered | undefined> {
      let answered: Answered | undefined;
      await run(async (_signal, alive) => {
        const { done } = answers[action];
        update(() => ({ busy: { appointmentId: invitation.appointmentId, action }, notice: '', error: '' }));
        try {
          const answer = await sendAnswer(invitation, action);
          if (!alive()) return;
          answered = answer;
          update(() => ({ notice: answer.conversationId ? '' : done, error: '' }));
        } catch (failure) {
          if (alive()) update(() => ({ notice: '', error: failureText(failure, '邀请处理失败，请刷新后重试。') }));
        }
      });
      return answered;
    },
  };
}

async function sendAnswer({ id, appointmentId }: AppointmentInvitation, action: InvitationAnswer): Promise<Answered> {
  const { send, status } = answers[action];
  try {
    return await send(appointmentId, newRequestId());
  } catch (failure) {
    // The service may have it, though its own answer was lost.
    const invitations = await capabilityAppointmentApi.getMyInvitations(status).catch(() => []);
    const answered = invitations.find((invitation) => invitation.id === id && invitation.status === status);
    if (!answered) throw failure;
    return action === 'accept' ? answered : withoutChat();
  }
}
