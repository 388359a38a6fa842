import { Bookmark, Phone, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { CallHistoryDialog } from '#web/features/call/CallHistoryDialog.tsx';
import type { Inbox } from '#web/features/messaging/list/inboxController.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { TopbarPageActions } from '#web/shared/ui/TopbarPageActions.tsx';

interface PageActionsProps {
  readonly inbox: Inbox;
  readonly loading: boolean;
  readonly onSaved: () => void;
}

/** What the page adds to the top bar. */
export function PageActions({ inbox, loading, onSaved }: PageActionsProps) {
  const translate = useTranslate();
  const [isHistoryOpen, setHistoryOpen] = useState(false);
  const actions = [
    { label: '收藏', track: 'openSavedMessages', Icon: Bookmark, run: onSaved },
    { label: '通话记录', track: 'setCallHistoryOpen', Icon: Phone, run: () => setHistoryOpen(true) },
    { label: '刷新', track: 'loadOverview', Icon: RefreshCw, run: inbox.load, busy: loading },
  ];
  return (
    <>
      <TopbarPageActions>
        {actions.map(({ label, track, Icon, run, busy = false }) => (
          <button
            key={track}
            className="tv-button is-quiet"
            type="button"
            aria-label={translate(label)}
            title={translate(label)}
            disabled={busy}
            data-track={`pages/MessagesPage.${track}`}
            onClick={run}
          >
            {busy ? <span className="tv-spinner" aria-hidden="true" /> : <Icon className="tv-icon" aria-hidden />}
            <span>{translate(label)}</span>
          </button>
        ))}
      </TopbarPageActions>
      {isHistoryOpen && <CallHistoryDialog peerNameIn={(id) => inbox.find(id)?.title ?? ''} onClose={() => setHistoryOpen(false)} />}
    </>
  );
}
