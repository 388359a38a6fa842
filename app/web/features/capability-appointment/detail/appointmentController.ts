import { appointmentActionLabel } from '#web/features/capability-appointment/appointmentLabels.ts';
import { stateUnderProposal } from '#web/features/capability-appointment/appointmentProgress.ts';
import type { Appointment, AppointmentSettlement } from '#web/features/capability-appointment/appointmentRecords.ts';
import { appointmentStateLabel, appointmentStateOf, isRoomActiveState } from '#web/features/capability-appointment/appointmentStates.ts';
import { capabilityAppointmentApi } from '#web/features/capability-appointment/capabilityAppointmentApi.ts';
import { parsedRecord } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { unlessDone } from '#web/shared/commands/confirmWrite.ts';
import { type Action, createTwoSidedController } from '#web/shared/commands/twoSidedController.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { asSentence } from '#web/shared/format/text.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';
import { appointmentActions, endedBy, hasGoneOn } from './appointmentActions.ts';
import { blankInputs, type DetailInputs, expectAgreement, expectReason, inviteesIn } from './detailInputs.ts';

export type AppointmentController = ReturnType<typeof createAppointmentController>;
export type DetailAction = keyof ReturnType<typeof appointmentActions> | SideAction;
type SideAction = keyof typeof sideFailures;

/** What the two sides of an appointment do with it. */
export function createAppointmentController(id: BusinessId) {
  /** For an appointment that does not bring its own. */
  let settlement: AppointmentSettlement | undefined;

  /** Who has an open invitation, or has followed one, would not be asked again. */
  async function areInvited(userIds: readonly BusinessId[]): Promise<boolean> {
    const asked = (await capabilityAppointmentApi.getInvitations(id)).filter(({ status }) => ['pending', 'accepted'].includes(status));
    return userIds.every((userId) => asked.some(({ inviteeUserId }) => inviteeUserId === userId));
  }

  const sideActions: Record<SideAction, Action<Appointment, DetailInputs>> = {
    view_settlement: () => ({
      content: newRequestId(),
      async send() {
        settlement = await capabilityAppointmentApi.getSettlement(id);
        return '已从服务端刷新结算凭证。';
      },
    }),
    invite_members(_appointment, inputs) {
      const inviteeUserIds = inviteesIn(inputs);
      if (inviteeUserIds.length === 0) throw new Error('请至少选择一位好友，或填写一个数字用户 ID。');
      return {
        // Who is asked once more is asked anew.
        content: newRequestId(),
        async send(key) {
          const invite = capabilityAppointmentApi.inviteMembers(id, { inviteeUserIds }, key);
          const receipt = await unlessDone(invite, () => areInvited(inviteeUserIds));
          return receipt ? invitedText(receipt) : '邀请已送达。';
        },
        clears: { friendIds: [], typedIds: '' },
        // The appointment does not tell whom one has asked.
        confirms: () => false,
      };
    },
    mock_provider_confirm: (appointment) => ({
      content: newRequestId(),
      confirms: hasGoneOn(appointment),
      async send(key) {
        await capabilityAppointmentApi.mockProviderConfirm(id, key);
        return '已以本单服务者身份确认接单，预约进入履约中。预约群由服务端在事务提交后创建，若下方还没出现群入口，稍后点「刷新服务端状态」即可。';
      },
    }),
    mock_provider_reject(_appointment, { mockReason, isAgreed }) {
      const reason = mockReason.trim() ? expectReason(mockReason, '拒单原因至少填写 5 个字，或留空。') : undefined;
      expectAgreement(isAgreed, '请确认已核对终止预约和退款处理规则。');
      return {
        content: newRequestId(),
        async send(key) {
          await capabilityAppointmentApi.mockProviderReject(id, key, { reason });
          return '已以本单服务者身份拒单，服务端已发起全额退款；到账结果以支付渠道和平台账务回读为准。';
        },
        clears: { mockReason: '' },
        confirms: endedBy('provider_reject', reason ? { terminationReason: reason } : {}),
      };
    },
  };

  return createTwoSidedController<Appointment, DetailInputs, DetailAction>({
    async read(signal) {
      if (!id.trim()) throw new Error('预约 ID 缺失，无法读取履约详情。');
      const appointment = await capabilityAppointmentApi.getDetail(id, signal);
      if (!appointment.id && !appointment.state) throw new Error('预约不存在，或当前账号不是该预约参与方。');
      return { ...appointment, id: appointment.id || id, settlement: appointment.settlement ?? settlement };
    },
    fallback: '预约详情读取失败',
    versions: ({ state, workflowVersion, deliveryVersion, negotiation, disputeState, rescheduleProposedTime, proposedExpectedTime }) => ({
      ...{ state, workflowVersion, deliveryVersion, disputeState, rescheduleProposedTime, proposedExpectedTime },
      negotiation: [negotiation?.id, negotiation?.status],
    }),
    // The reasons that were written in a dialog stay in it when it is closed.
    isInHand: ({ decision, ...inputs }, { allowed }) =>
      decision !== undefined || pageForms.some(([action, names]) => allowed.has(action) && names.some((name) => inputs[name] !== '')),
    readsFirst: true,
    draft: blankInputs,
    // Who writes a delivery looks into the group chat meanwhile.
    keptAs: `appointment:${id}`,
    offers: isOffered,
    actions: { ...appointmentActions(id), ...sideActions },
    explain: (failure, name) =>
      isSideAction(name)
        ? failureText(failure, sideFailures[name])
        : `${asSentence(failureText(failure, `${appointmentActionLabel(name)}失败`))}若页面状态没有变化，内容不变再次操作，不会重复执行。`,
    landed: ({ state }) => `接口响应未确认，但已回读服务端：当前状态为“${appointmentStateLabel(state)}”，原动作已不再开放，请勿重复提交。`,
  });
}

/** What is written on the page itself, by the action that sends it. */
const pageForms = [
  ['deliver', ['deliveryNote', 'versionNote', 'attachments', 'verification']],
  ['request_supplement', ['supplement']],
  ['review', ['review']],
] as const;

/**
 * The fields that are filled in for actions which are no longer possible. Without those of the action that is running, which has ended that
 * itself, and without texts that the record shows: they were sent just before the window was reloaded.
 */
export function strandedFields(appointment: Appointment, inputs: DetailInputs, busy: DetailAction | undefined) {
  const { allowed, delivery, supplementRequest, reviewContent } = appointment;
  const shown = JSON.stringify([delivery?.note, parsedRecord(delivery?.evidence), supplementRequest, reviewContent]);
  const isUnsent = (name: (typeof pageForms)[number][1][number]) => {
    // Each attachment has a line of its own.
    const texts = name === 'attachments' ? inputs[name].split('\n') : [inputs[name]];
    return texts.some((text) => text.trim() !== '' && !shown.includes(JSON.stringify(text.trim())));
  };
  return pageForms.flatMap(([action, names]) => (allowed.has(action) || action === busy ? [] : names.filter(isUnsent)));
}

/** What goes beside the appointment's own course, with what is said when it fails. Each press sends a request of its own. */
const sideFailures = {
  view_settlement: '结算凭证读取失败',
  invite_members: '成员邀请提交失败，请稍后重试。',
  mock_provider_confirm: '模拟服务者操作失败',
  mock_provider_reject: '模拟服务者操作失败',
};
const isSideAction = (name: string): name is SideAction => Object.hasOwn(sideFailures, name);

export const isParticipant = ({ viewerRole }: Appointment): boolean => viewerRole === 'requester' || viewerRole === 'provider';
/** On one machine a requester can play the provider, who has not answered yet. */
export const isMockable = (appointment: Appointment): boolean =>
  isParticipant(appointment) && !appointment.conversationId && appointmentStateOf(appointment.state)?.phase === 'unanswered';

/** What the service does not list among the allowed actions. */
const conditions: Partial<Record<DetailAction, (appointment: Appointment) => boolean>> = {
  invite_members: (appointment) => isParticipant(appointment) && isRoomActiveState(stateUnderProposal(appointment)),
  mock_provider_confirm: isMockable,
  mock_provider_reject: isMockable,
};

export const isOffered = (appointment: Appointment, name: DetailAction): boolean =>
  conditions[name]?.(appointment) ?? appointment.allowed.has(name);

function invitedText({ invited, duplicated, alreadyMember }: Awaited<ReturnType<typeof capabilityAppointmentApi.inviteMembers>>): string {
  const parts = [
    `服务端已受理 ${invited} 条新邀请`,
    duplicated > 0 && `${duplicated} 人此前已被邀请且仍在等待确认`,
    alreadyMember > 0 && `${alreadyMember} 人已在预约群内`,
  ];
  return `${parts.filter(Boolean).join('，')}。`;
}
