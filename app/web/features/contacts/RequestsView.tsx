import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';
import { ContactButton, ContactList, type ContactViewProps, useViewRead } from './contactParts.tsx';
import type { ContactRequest } from './contactRecords.ts';
import { contactsApi } from './contactsApi.ts';

export function RequestsView({ controller }: ContactViewProps) {
  const translate = useTranslate();
  const { data, busy, ...read } = useViewRead(controller, contactsApi.requests);
  const toRow = (request: ContactRequest) => (
    <RequestRow key={request.key} request={request} busy={busy} onAnswer={(action) => controller.processRequest(request, action)} />
  );
  return (
    <>
      <section>
        <h3>{translate('好友申请')}</h3>
        <ContactList {...read} items={data?.friendRequests} onRetry={controller.refresh} empty="暂无好友申请">
          {toRow}
        </ContactList>
      </section>
      {!read.error && (
        <section>
          <header className="contacts-toolbar">
            <h3>{translate('消息申请')}</h3>
            {data?.messageRequests.some(({ allowedActions }) => allowedActions.length > 0) && (
              <ContactButton
                text="拒绝全部"
                track="setModal"
                look="is-small"
                disabled={busy}
                onClick={() => controller.openDialog({ kind: 'rejectAll' })}
              />
            )}
          </header>
          <ContactList {...read} items={data?.messageRequests} empty="暂无消息申请">
            {toRow}
          </ContactList>
        </section>
      )}
    </>
  );
}

interface RequestRowProps {
  readonly request: ContactRequest;
  readonly busy: boolean;
  readonly onAnswer: (action: 'accept' | 'reject') => void;
}

const answers = { accept: '通过', reject: '拒绝' };

function RequestRow({ request: { name, avatar, subtitle, allowedActions, statusLabel, accountClosed }, busy, onAnswer }: RequestRowProps) {
  const translate = useTranslate();
  return (
    <li className="tv-row">
      <UserAvatar src={avatar} name={name} />
      <div className="tv-row-main">
        <strong className="tv-cut">{name}</strong>
        <small>{subtitle}</small>
      </div>
      <div className="tv-row-end">
        {allowedActions.map((action) => (
          <ContactButton
            key={action}
            text={answers[action]}
            about={name}
            track="processRequest"
            look={action === 'accept' ? 'is-soft is-small' : 'is-small'}
            disabled={busy || (action === 'accept' && accountClosed)}
            onClick={() => onAnswer(action)}
          />
        ))}
        {allowedActions.length === 0 && translate(statusLabel)}
      </div>
    </li>
  );
}
