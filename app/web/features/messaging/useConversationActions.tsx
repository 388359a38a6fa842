import { type ReactNode, useCallback, useMemo, useState } from 'react';
import { failureText } from '#web/shared/commands/failure.ts';
import type { DetailPanelActions } from './ConversationDetailPanel.tsx';
import type { Chat } from './chat.ts';
import type { Composer } from './composer.ts';
import type { ConversationSummary } from './conversations.ts';
import { imApi } from './imApi.ts';
import type { Inbox } from './inbox.ts';
import type { MessageBubbleActions } from './MessageBubble.tsx';

/** What the actions work with. Nothing of a conversation is there while none is open. */
export interface ActionContext {
  readonly inbox: Inbox;
  readonly chat: Chat | undefined;
  readonly composer: Composer | undefined;
  /** Shows a short notice on the page. */
  readonly notify: (text: string) => void;
  /** Opens a conversation of the list and, on narrow windows, shows it. */
  readonly openConversation: (id: string) => void;
  /** False when the message is not loaded. */
  readonly scrollToMessage: (messageId: string) => boolean;
  readonly reloadReports: () => void;
  readonly reloadBlockedUsers: () => void;
}

type Scope = 'overview' | 'conversation' | 'both';

export interface ConversationActions {
  /** The key of the conversation action that runs; empty for none. */
  readonly busyKey: string;
  /** The messages on which an action runs. */
  readonly pendingMessageIds: ReadonlySet<string>;
  readonly message: MessageBubbleActions;
  readonly conversation: DetailPanelActions;
  /** Runs one action, says that it succeeded and reads again what it changed. Its failure shows in the open conversation. */
  runConversationAction(key: string, action: () => Promise<unknown>, successText: string, scope?: Scope): Promise<void>;
  /** Stays the same function, as the rows of the list do. */
  readonly togglePinnedRow: (conversation: ConversationSummary) => void;
  openSavedMessages(): void;
  openSchedule(): void;
  /** The dialog that is open, to be drawn by the page. */
  readonly dialog: ReactNode;
}

/** Not built yet, but for pins, replies and jumps: everything that one does with conversations and messages besides writing. */
export function useConversationActions(context: ActionContext): ConversationActions {
  const { inbox, chat, composer, notify, scrollToMessage } = context;
  const [busyKey, setBusyKey] = useState('');

  const runConversationAction = useCallback(
    async (key: string, action: () => Promise<unknown>, successText: string, scope: Scope = 'both') => {
      setBusyKey(key);
      chat?.setActionError('');
      try {
        await action();
        notify(successText);
        if (scope !== 'conversation') await inbox.refresh();
        if (scope !== 'overview') await chat?.refresh();
      } catch (failure) {
        chat?.setActionError(failureText(failure, '请求失败'));
      } finally {
        setBusyKey('');
      }
    },
    [inbox, chat, notify],
  );

  const togglePinnedRow = useCallback(
    ({ id, pinned }: ConversationSummary) => {
      const pin = async () => {
        await imApi.setPinned(id, !pinned);
        inbox.patch(id, { pinned: !pinned, pinnedOrder: pinned ? 0 : Date.now() * 1000 });
      };
      void runConversationAction(`pin:${id}`, pin, pinned ? '已取消置顶' : '会话已置顶', 'overview');
    },
    [inbox, runConversationAction],
  );

  const notYet = useMemo(() => () => notify('这个操作还没有开放'), [notify]);

  return {
    busyKey,
    pendingMessageIds: noMessages,
    message: useMemo(
      () => ({
        onReply: (replyTo) => composer?.edit({ replyTo }),
        onForward: notYet,
        onRecall: notYet,
        onEdit: notYet,
        onHide: notYet,
        onSave: notYet,
        onPin: notYet,
        onReport: notYet,
        onReaction: notYet,
        onJumpToMessage(messageId) {
          if (!scrollToMessage(messageId)) notify('原消息不在当前窗口，请先加载更早的消息');
        },
      }),
      [composer, notYet, notify, scrollToMessage],
    ),
    conversation: {
      onTogglePinned: () => chat && togglePinnedRow(chat.getState().detail),
      onToggleMuted: notYet,
      onToggleArchived: notYet,
      onClear: notYet,
      onInvite: notYet,
      onCopyInviteToken: notYet,
      onBlockPeer: notYet,
      onUnblockPeer: notYet,
      onReportPeer: notYet,
      onLeave: notYet,
      onTransferOwner: notYet,
      onRemoveMember: notYet,
      onSavePushPreference: notYet,
    },
    runConversationAction,
    togglePinnedRow,
    openSavedMessages: notYet,
    openSchedule: notYet,
    dialog: null,
  };
}

const noMessages: ReadonlySet<string> = new Set();
