import { useCallback, useEffect, useState } from 'react';
import type { ConversationActions } from '#web/features/messaging/actions/useConversationActions.tsx';
import type { Chat } from '#web/features/messaging/chat/chat.ts';
import type { BlockedUser, MessageReport } from '#web/features/messaging/imRecords.ts';
import type { LatestRead } from '#web/shared/async/latestRequest.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { ConversationDetailPanel } from './ConversationDetailPanel.tsx';

/** Where the details stand beside the chat. On narrower windows they cover it. */
const wideWindow = '(min-width: 1281px)';

/** Whether the details are open: at first where they cover nothing. Who closes them from inside finds the focus on their button. */
export function useDetailsOpen() {
  const [isOpen, setOpen] = useState(() => window.matchMedia(wideWindow).matches);

  useEffect(() => {
    const media = window.matchMedia(wideWindow);
    const follow = () => setOpen(media.matches);
    media.addEventListener('change', follow);
    return () => media.removeEventListener('change', follow);
  }, []);

  const closeByHand = useCallback(() => {
    setOpen(false);
    document.querySelector<HTMLElement>('[aria-controls="conversation-details"]')?.focus();
  }, []);
  useEffect(() => {
    if (!isOpen) return;
    const close = ({ key, isComposing }: KeyboardEvent) => {
      // In front of the page, it closes a dialog.
      if (key !== 'Escape' || isComposing || document.querySelector('dialog[open]')) return;
      closeByHand();
    };
    window.addEventListener('keydown', close);
    return () => window.removeEventListener('keydown', close);
  }, [isOpen, closeByHand]);

  return [isOpen, setOpen, closeByHand] as const;
}

interface ConversationDetailsProps {
  readonly chat: Chat;
  readonly reports: LatestRead<readonly MessageReport[]>;
  readonly blockedUsers: readonly BlockedUser[];
  readonly actions: ConversationActions;
  readonly onClose: () => void;
}

export function ConversationDetails({ chat, reports, blockedUsers, actions, onClose }: ConversationDetailsProps) {
  const translate = useTranslate();
  const { detail, loading, pushPreference, actionError } = useController(chat);
  return (
    <ConversationDetailPanel
      detail={detail}
      loading={loading}
      reports={(reports.data ?? []).filter(({ conversationId }) => !conversationId || conversationId === chat.id)}
      reportsLoading={reports.loading}
      reportsError={reports.error && `${translate('举报记录读取失败：')}${reports.error}`}
      pushPreference={pushPreference}
      blockedUserIds={blockedUsers.map(({ userId }) => userId)}
      busyAction={actions.busyKey}
      error={actionError}
      actions={actions.conversation}
      onClose={onClose}
    />
  );
}
