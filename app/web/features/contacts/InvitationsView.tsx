import { useNavigate } from 'react-router';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import type { ContactsStatus } from '#web/shared/navigation/contactsView.ts';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { WholeDates } from '#web/shared/ui/WholeDates.tsx';
import { ContactButton, ContactList, type ContactViewProps, trackOf, useViewRead } from './contactParts.tsx';
import { type ContactInvitation, type ContactInvitationKind, invitationOpenTarget, invitationStatusLabel } from './contactRecords.ts';
import { contactsApi } from './contactsApi.ts';
import { contactViewLabels } from './contactViews.ts';

const statuses: readonly ContactsStatus[] = ['all', 'pending', 'accepted', 'rejected', 'left'];

export const ProjectsView = (props: ContactViewProps) => <InvitationsView {...props} kind="projects" />;
export const AppointmentsView = (props: ContactViewProps) => <InvitationsView {...props} kind="appointments" />;

function InvitationsView({ controller, status, onShow, kind }: ContactViewProps & { readonly kind: ContactInvitationKind }) {
  const translate = useTranslate();
  const navigate = useNavigate();
  const { unsettledInvitations } = useController(controller);
  const { data, busy, ...read } = useViewRead(
    controller,
    (options) => contactsApi.invitations(kind, status === 'all' ? undefined : status, options),
    status,
  );

  function act(invitation: ContactInvitation, action: ContactInvitation['allowedActions'][number]) {
    if (action === 'leave') return controller.openDialog({ kind: 'leave', invitation });
    if (action !== 'open') return controller.processInvitation(invitation, action);
    const target = invitationOpenTarget(invitation);
    if (target) navigate(target);
    else controller.notify('预约会话暂不可进入');
  }

  return (
    <>
      <header className="contacts-toolbar">
        <label className="contacts-filter">
          <span className="tv-label">{translate('邀请状态')}</span>
          <select
            className="tv-select"
            value={status}
            disabled={busy}
            data-track={trackOf('select')}
            onChange={({ target }) => onShow(kind, target.value as ContactsStatus)}
          >
            {statuses.map((key) => (
              <option key={key} value={key}>
                {translate(key === 'all' ? '全部' : invitationStatusLabel(key))}
              </option>
            ))}
          </select>
        </label>
        <RefreshButton isReading={busy} track={trackOf('setRevision.4')} onPress={controller.refresh} />
      </header>
      <ContactList
        {...read}
        items={data}
        onRetry={controller.refresh}
        empty={`暂无${status === 'pending' ? '待处理的' : ''}${contactViewLabels[kind].label}`}
      >
        {(invitation) => (
          <InvitationRow
            key={invitation.key}
            invitation={invitation}
            busy={busy}
            unsettled={unsettledInvitations.includes(invitation.key)}
            onAct={(action) => act(invitation, action)}
          />
        )}
      </ContactList>
    </>
  );
}

interface InvitationRowProps {
  readonly invitation: ContactInvitation;
  readonly busy: boolean;
  /** It may have been answered already. */
  readonly unsettled: boolean;
  readonly onAct: (action: ContactInvitation['allowedActions'][number]) => void;
}

const actionLabels = { accept: '接受', reject: '拒绝', leave: '退出', open: '打开' };

function InvitationRow({ invitation, busy, unsettled, onAct }: InvitationRowProps) {
  const translate = useTranslate();
  const { key, entityId, name, subtitle, statusLabel, allowedActions } = invitation;
  return (
    <li className="tv-row" data-invitation-id={key} data-entity-id={entityId}>
      <div className="tv-row-main">
        <strong>{name}</strong>
        <small>
          <WholeDates text={subtitle} />
        </small>
      </div>
      <div className="tv-row-end">
        <span>{translate(statusLabel)}</span>
        {!unsettled &&
          allowedActions.map((action) => (
            <ContactButton
              key={action}
              text={actionLabels[action]}
              about={name}
              track="inviteAction"
              look={action === 'accept' ? 'is-soft is-small' : 'is-small'}
              disabled={busy}
              onClick={() => onAct(action)}
            />
          ))}
      </div>
    </li>
  );
}
