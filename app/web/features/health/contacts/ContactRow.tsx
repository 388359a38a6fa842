import type { EmergencyContact } from '#web/features/health/healthRecords.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';

const track = 'pages/HealthEmergencyContactsPage';

interface ContactRowProps {
  readonly contact: EmergencyContact;
  readonly isLocked: boolean;
  readonly onEdit: () => void;
  readonly onRemove: () => unknown;
}

export function ContactRow({ contact, isLocked, onEdit, onRemove }: ContactRowProps) {
  const translate = useTranslate();
  const { id, contactName, contactPhone, relationship, priority, status } = contact;
  const name = contactName || translate('未命名联系人');
  return (
    <li className="tv-row is-wrapping">
      <UserAvatar src="" name={contactName} />
      <div className="tv-row-main">
        <h3>
          {name} <span className="tv-tag">{`${translate('优先级')} ${priority ?? '—'}`}</span>{' '}
          {status === 0 && <span className="tv-tag">{translate('已停用')}</span>}
        </h3>
        <small>{[contactPhone || translate('号码待回读'), relationship].filter(Boolean).join(' · ')}</small>
      </div>
      <div className="tv-row-end">
        <button
          className="tv-button is-small"
          type="button"
          aria-label={`${translate('编辑')} ${name}`}
          disabled={isLocked || !id}
          data-track={`${track}.setError.2`}
          onClick={onEdit}
        >
          {translate('编辑')}
        </button>
        <button
          className="tv-button is-small is-danger"
          type="button"
          aria-label={`${translate('删除')} ${name}`}
          disabled={isLocked || !id}
          data-track={`${track}.remove`}
          onClick={onRemove}
        >
          {translate('删除')}
        </button>
      </div>
    </li>
  );
}
