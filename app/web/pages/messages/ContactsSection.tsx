import type { ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { ContactsWorkspace } from '#web/features/contacts/ContactsWorkspace.tsx';
import type { MessageReport } from '#web/features/messaging/imRecords.ts';
import type { LatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface ContactsSectionProps {
  readonly tabs: ReactNode;
  readonly reports: LatestRead<readonly MessageReport[]>;
}

export function ContactsSection({ tabs, reports }: ContactsSectionProps) {
  const translate = useTranslate();
  const navigate = useNavigate();
  return (
    <ContactsWorkspace
      tabs={tabs}
      reports={{
        items: reports.data ?? [],
        isReading: reports.isReading,
        error: reports.error && `${translate('举报记录读取失败：')}${reports.error}`,
        refresh: reports.refresh,
      }}
      onOpen={({ id }) => id && navigate(`/messages?conversation=${encodeURIComponent(id)}`)}
    />
  );
}
