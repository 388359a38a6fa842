import type { ReactNode } from 'react';
import { useNavigate, useSearchParams } from 'react-router';
import { ContactsWorkspace } from '#web/features/contacts/ContactsWorkspace.tsx';
import type { MessageReport } from '#web/features/messaging/imRecords.ts';
import { MessageWorkspace } from '#web/features/messaging/MessageWorkspace.tsx';
import type { LatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface ContactsSectionProps {
  readonly tabs: ReactNode;
  readonly reports: LatestRead<readonly MessageReport[]>;
  readonly detailsOpen: boolean;
}

export function ContactsSection({ tabs, reports, detailsOpen }: ContactsSectionProps) {
  const translate = useTranslate();
  const navigate = useNavigate();
  const [query] = useSearchParams();
  return (
    <MessageWorkspace contacts detailsOpen={detailsOpen} mobileChat={false}>
      <ContactsWorkspace
        // Each view begins with fresh state and fresh reads.
        key={`${query.get('contactView')}:${query.get('contactStatus')}`}
        tabs={tabs}
        reports={{
          items: reports.data ?? [],
          loading: reports.loading,
          error: reports.error && `${translate('举报记录读取失败：')}${reports.error}`,
          reload: reports.reload,
        }}
        onOpen={({ id }) => id && navigate(`/messages?conversation=${encodeURIComponent(id)}`)}
      />
    </MessageWorkspace>
  );
}
