import { Link } from 'react-router';
import { invitationStatusLabel, invitationStatusTone } from '#web/features/capability-appointment/appointmentLabels.ts';
import type { AppointmentInvitation } from '#web/features/capability-appointment/appointmentRecords.ts';
import { appointmentStateLabel } from '#web/features/capability-appointment/appointmentStates.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { conversationPath } from '#web/shared/navigation/conversationPath.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { WholeDates } from '#web/shared/ui/WholeDates.tsx';
import { answerName, type createInvitationController, type InvitationAnswer } from './invitationController.ts';
import './appointmentCards.css';

const track = 'pages/CapabilityAppointmentsPage';
const tagLooks = { success: 'is-success', muted: '', warning: 'is-warning' };

interface InvitationCardProps {
  readonly invitation: AppointmentInvitation;
  readonly controller: ReturnType<typeof createInvitationController>;
  readonly onAnswer: (invitation: AppointmentInvitation, action: InvitationAnswer) => unknown;
}

/** Somebody wants the user in the group chat of an appointment. */
export function AppointmentInvitationCard({ invitation, controller, onAnswer }: InvitationCardProps) {
  const translate = useTranslate();
  const { status, round, appointmentState, inviterName, inviterUserId, createTime, respondedTime } = invitation;
  return (
    <li className="tv-card appointment-card">
      <header className="tv-panel-head">
        <small>{`第 ${round} 轮邀请`}</small>
        <h3>{`${translate('预约群邀请')} · ${translate(appointmentStateLabel(appointmentState))}`}</h3>
        <span className={`tv-tag ${tagLooks[invitationStatusTone(status)]}`}>{translate(invitationStatusLabel(status, 'invitee'))}</span>
      </header>
      <p>{`邀请人 ${inviterName || `#${inviterUserId || '待回读'}`} · ${inviterUserId === invitation.providerUserId ? '服务者' : '需求方'}`}</p>
      <p className="tv-muted">
        <WholeDates
          text={[
            `约定时间 ${invitation.expectedTime || '双方待约定'}`,
            `邀请于 ${createTime || '时间待回读'}`,
            ...(respondedTime ? [`响应于 ${respondedTime}`] : []),
          ].join(' · ')}
        />
      </p>
      <footer>
        <small>{translate(hints.get(status) ?? '本次邀请已结束，如需重新进群请让预约双方再次邀请。')}</small>
        <InvitationActions invitation={invitation} controller={controller} onAnswer={onAnswer} />
      </footer>
    </li>
  );
}

const hints = new Map([
  ['pending', '接受后进入预约群，只参与沟通，不承担交付与验收责任。'],
  ['accepted', '已在预约群内，可随时退出，退出不影响预约双方履约。'],
]);

const actions = {
  accept: { text: '接受并进群', look: 'is-primary' },
  reject: { text: '拒绝邀请', look: '' },
  leave: { text: '退出预约群', look: 'is-danger' },
};

const offered = new Map<string, readonly InvitationAnswer[]>([
  ['pending', ['reject', 'accept']],
  ['accepted', ['leave']],
]);

function InvitationActions({ invitation, controller, onAnswer }: InvitationCardProps) {
  const translate = useTranslate();
  const { busy } = useController(controller);
  const { status, conversationId } = invitation;
  return (
    <div className="tv-buttons">
      {offered.get(status)?.map((action) => (
        <CommandButton
          key={action}
          {...actions[action]}
          busyText={actions[action].text}
          isBusy={busy === answerName(invitation, action)}
          disabled={busy !== ''}
          track={`${track}.${action}`}
          onPress={() => onAnswer(invitation, action)}
        />
      ))}
      {status === 'accepted' && (
        <Link className="tv-button" to={conversationId ? conversationPath(conversationId) : '/messages'} data-track={`${track}.Link.3`}>
          {translate(conversationId ? '进入预约群' : '在消息中心打开')}
        </Link>
      )}
    </div>
  );
}
