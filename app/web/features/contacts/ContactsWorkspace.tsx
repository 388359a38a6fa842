import type { ReactNode } from 'react';
import type { MessageReport } from '#web/features/messaging/imRecords.ts';

export interface ReportList {
  readonly items: readonly MessageReport[];
  readonly loading: boolean;
  readonly error: string;
  readonly reload: () => void;
}

export interface ContactsWorkspaceProps {
  /** The section tabs of the page, which stand at the top of the navigation column. */
  readonly tabs: ReactNode;
  readonly onOpen: (conversation: { readonly id: string }) => void;
  readonly reports: ReportList;
}

/** Not built yet: friends, requests, groups and invitations. */
export const ContactsWorkspace = ({ tabs }: ContactsWorkspaceProps) => (
  <section className="tv-conversations" aria-label="联系人列表">
    {tabs}
  </section>
);
