import { ArrowLeft, PanelRight, Phone, Video, X } from 'lucide-react';
import { useState } from 'react';
import { callEngine } from '#web/features/call/callEngine.ts';
import type { CallType } from '#web/features/call/callRules.ts';
import type { ConversationActions } from '#web/features/messaging/actions/useConversationActions.tsx';
import type { Chat } from '#web/features/messaging/chat/chatController.ts';
import type { ChatSearch } from '#web/features/messaging/chat/useChatSearch.ts';
import { type ConversationDetail, peerIn } from '#web/features/messaging/conversations.ts';
import { ConversationHeaderMembers } from '#web/features/messaging/details/ConversationHeaderMembers.tsx';
import { conversationKindLabel } from '#web/features/messaging/imLabels.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { SearchField } from '#web/shared/ui/SearchField.tsx';

interface ChatHeaderProps {
  readonly chat: Chat;
  readonly detail: ConversationDetail;
  readonly actions: ConversationActions;
  readonly search: ChatSearch;
  readonly detailsOpen: boolean;
  readonly onToggleDetails: () => void;
  readonly onBack: () => void;
}

export function ChatHeader({ chat, detail, actions, search, detailsOpen, onToggleDetails, onBack }: ChatHeaderProps) {
  const translate = useTranslate();
  return (
    <header className="tv-chat-head messages-head">
      <ChatBack onBack={onBack} />
      <ConversationHeaderMembers
        compact
        detail={detail}
        busy={actions.busyKey}
        onInvite={actions.conversation.onInvite}
        onTogglePinned={actions.conversation.onTogglePinned}
        onMembers={() => detailsOpen || onToggleDetails()}
      />
      <div>
        <h2 className="tv-cut">{detail.title}</h2>
        <small>{factsOf(detail, translate)}</small>
      </div>
      {detail.kind === 'direct' && <CallButtons chat={chat} />}
      <MessageSearch search={search} />
      <button
        className="tv-button is-quiet is-icon"
        type="button"
        aria-label={translate(detailsOpen ? '收起会话详情' : '展开会话详情')}
        title={translate(detailsOpen ? '收起会话详情' : '展开会话详情')}
        aria-expanded={detailsOpen}
        aria-controls="conversation-details"
        data-track="pages/MessagesPage.setContextOpen"
        onClick={onToggleDetails}
      >
        <PanelRight className="tv-icon" aria-hidden />
      </button>
    </header>
  );
}

/** On narrow windows the chat stands in the place of the list. */
function ChatBack({ onBack }: { readonly onBack: () => void }) {
  const translate = useTranslate();
  return (
    <button
      className="tv-button is-quiet is-icon tv-chat-back"
      type="button"
      aria-label={translate('返回会话列表')}
      data-track="pages/MessagesPage.setShowMobileChat"
      onClick={onBack}
    >
      <ArrowLeft className="tv-icon" aria-hidden />
    </button>
  );
}

function factsOf({ cloudFde, kind, memberCount, slowModeSeconds }: ConversationDetail, translate: (text: string) => string): string {
  return [
    translate(cloudFde ? '云 FDE' : conversationKindLabel(kind)),
    memberCount > 0 && `${memberCount} ${translate('位成员')}`,
    slowModeSeconds > 0 && `${translate('慢速模式')} ${slowModeSeconds}s`,
  ]
    .filter(Boolean)
    .join(' · ');
}

const calls = [
  { type: 'audio', text: '语音', label: '语音通话', Icon: Phone, track: 'pages/MessagesPage.startCall' },
  { type: 'video', text: '视频', label: '视频通话', Icon: Video, track: 'pages/MessagesPage.startCall.2' },
] as const;

function CallButtons({ chat }: { readonly chat: Chat }) {
  const translate = useTranslate();
  /** Who the other one is comes with the first reading. */
  const { loading } = useController(chat);
  const [isStarting, setStarting] = useState(false);

  async function startCall(type: CallType) {
    const peer = peerIn(chat.getState().detail);
    if (!peer) return chat.setActionError('当前会话不是可呼叫的一对一会话');
    setStarting(true);
    chat.setActionError('');
    try {
      await callEngine.startCall(chat.id, peer.userId, type);
    } catch (failure) {
      chat.setActionError(failureText(failure, '请求失败'));
    }
    setStarting(false);
  }

  return calls.map(({ type, text, label, Icon, track }) => (
    <button
      key={type}
      className="tv-button is-quiet messages-call"
      type="button"
      aria-label={translate(label)}
      title={translate(label)}
      disabled={loading || isStarting}
      data-track={track}
      onClick={() => startCall(type)}
    >
      <Icon className="tv-icon" aria-hidden />
      <span>{translate(text)}</span>
    </button>
  ));
}

function MessageSearch({ search }: { readonly search: ChatSearch }) {
  const translate = useTranslate();
  return (
    <SearchField
      label="搜索本会话消息"
      value={search.keyword}
      track="pages/MessagesPage.input.2"
      onChange={(words) => (words ? search.setKeyword(words) : search.clear())}
      onKeyDown={({ key, nativeEvent }) => {
        if (key === 'Enter' && !nativeEvent.isComposing) search.run();
      }}
    >
      {search.keyword && (
        <button
          className="tv-button is-quiet is-icon is-small"
          type="button"
          aria-label={translate('清除搜索')}
          data-track="pages/MessagesPage.setChatKeyword"
          onClick={search.clear}
        >
          <X className="tv-icon is-small" aria-hidden />
        </button>
      )}
    </SearchField>
  );
}
