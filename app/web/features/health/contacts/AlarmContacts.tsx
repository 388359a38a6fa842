import { Phone } from 'lucide-react';
import { Link } from 'react-router';
import { healthApi } from '#web/features/health/healthApi.ts';
import type { EmergencyContact } from '#web/features/health/healthRecords.ts';
import { useHealthRead } from '#web/features/health/useHealthRead.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { callLink, enabledContacts, spokenPhone } from './alertRules.ts';
import { NoContacts } from './NoContacts.tsx';
import { ReadFailure } from './ReadFailure.tsx';

const track = 'pages/HealthContactAlertPage';

const readContacts = async () => ({ contacts: enabledContacts(await healthApi.emergencyContacts()), readAt: Date.now() });

/** Whom the wearer can call now. */
export function AlarmContacts() {
  const translate = useTranslate();
  const { data, loading, error, reload } = useHealthRead(readContacts, '紧急联系人读取失败');
  return (
    <section className="tv-panel">
      <header className="tv-panel-head">
        <h2>{translate('紧急联系人')}</h2>
        {data?.contacts.length !== 0 && <p>{translate('发生告警时平台已按优先级通知紧急联系人。')}</p>}
      </header>
      {error && <ReadFailure error={error} readAt={data?.readAt} isReading={loading} track={`${track}.loadContacts`} onRetry={reload} />}
      {!data && loading && <p className="tv-hint">{translate('正在读取联系人')}</p>}
      {data?.contacts.length === 0 && (
        <>
          <NoContacts />
          <Link className="tv-button" to="/health/emergency-contacts" data-track={`${track}.Link.2`}>
            {translate('配置联系人')}
          </Link>
        </>
      )}
      <ul className="tv-rows">
        {data?.contacts.map((contact) => (
          <ContactToCall key={contact.id} contact={contact} />
        ))}
      </ul>
    </section>
  );
}

function ContactToCall({ contact: { contactName, contactPhone, relationship } }: { readonly contact: EmergencyContact }) {
  const translate = useTranslate();
  const link = callLink(contactPhone);
  return (
    <li className="tv-row">
      <div className="tv-row-main">
        <strong>{[contactName || translate('未命名联系人'), relationship].filter(Boolean).join(' · ')}</strong>
      </div>
      <span className="tv-row-end">
        {link ? (
          <a className="tv-button is-large" href={link} data-track={`${track}.a`}>
            <Phone className="tv-icon" aria-hidden />
            {spokenPhone(contactPhone)}
          </a>
        ) : (
          contactPhone || translate('号码待回读')
        )}
      </span>
    </li>
  );
}
