/*
 * Connects the detail panel to its sources. The detail, push setting and last error come from the
 * chat controller, the running key and handlers from the conversation actions, and the reports
 * from a read shared by more than one conversation, which is narrowed here to the open one.
 */
import type { ConversationActions } from '#web/features/messaging/actions/useConversationActions.tsx';
import type { Chat } from '#web/features/messaging/chat/chatController.ts';
import type { MessageReport } from '#web/features/messaging/imRecords.ts';
import type { LatestRead } from '#web/shared/async/latestRequest.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { ConversationDetailPanel } from './ConversationDetailPanel.tsx';

interface ConversationDetailsProps {
  readonly chat: Chat;
  readonly reports: LatestRead<readonly MessageReport[]>;
  readonly blockedUserIds: readonly string[];
  readonly actions: ConversationActions;
  readonly onClose: () => void;
}

export function ConversationDetails({ chat, reports, blockedUserIds, actions, onClose }: ConversationDetailsProps) {
  const translate = useTranslate();
  const { detail, loading, pushPreference, actionError } = useController(chat);
  // Reports without a conversation id are kept: for chat 5, those with id 5 or none stay and one
  // with id 8 goes. Before the first read `data` is missing and counts as an empty list. The
  // prefix is added to a real error only, because the panel takes an empty text to mean none.
  return (
    <ConversationDetailPanel
      detail={detail}
      loading={loading}
      reports={(reports.data ?? []).filter(({ conversationId }) => !conversationId || conversationId === chat.id)}
      reportsLoading={reports.isReading}
      reportsError={reports.error && `${translate('举报记录读取失败：')}${reports.error}`}
      pushPreference={pushPreference}
      blockedUserIds={blockedUserIds}
      busyAction={actions.busyKey}
      error={actionError}
      actions={actions.conversation}
      onClose={onClose}
    />
  );
}
