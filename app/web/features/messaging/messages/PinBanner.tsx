import { Pin } from 'lucide-react';
import type { ConversationActions } from '#web/features/messaging/actions/useConversationActions.tsx';
import type { Chat } from '#web/features/messaging/chat/chat.ts';
import { imApi } from '#web/features/messaging/imApi.ts';
import type { MessagePin } from '#web/features/messaging/imRecords.ts';
import type { MessageList } from '#web/features/messaging/messageList.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface PinBannerProps {
  readonly chat: Chat;
  readonly pin: MessagePin;
  readonly messages: MessageList;
  readonly actions: ConversationActions;
}

export function PinBanner({ chat, pin, messages, actions }: PinBannerProps) {
  const translate = useTranslate();
  const { announcement, acknowledgedCount, requiredAcknowledgementCount: required } = pin;
  const isBusy = actions.busyKey !== '';
  return (
    <div className="tv-chat-note">
      <Pin className="tv-icon is-small" aria-hidden />
      <p className="tv-cut">
        <b>
          {translate(announcement ? '群公告' : '置顶消息')}
          {required > 0 && ` · ${translate('已确认')} ${acknowledgedCount}/${required}`}
        </b>
        {'　'}
        {translate(pinSummary(pin, messages))}
      </p>
      <button
        className="tv-button is-link is-small"
        type="button"
        data-track="pages/MessagesPage.button"
        onClick={() => actions.message.onJumpToMessage(pin.messageId)}
      >
        {translate('定位')}
      </button>
      {pin.readRequired && !pin.acknowledged && (
        <button
          className="tv-button is-small is-soft"
          type="button"
          disabled={isBusy}
          data-track="pages/MessagesPage.runConversationAction"
          onClick={() =>
            actions.runConversationAction('pin-ack', () => imApi.acknowledgeMessagePin(chat.id, pin.id), '已确认公告', 'conversation')
          }
        >
          {translate('我已阅读')}
        </button>
      )}
      <button
        className="tv-button is-quiet is-small"
        type="button"
        disabled={isBusy}
        data-track="pages/MessagesPage.runConversationAction.2"
        onClick={() =>
          actions.runConversationAction('pin-remove', () => imApi.removeMessagePin(chat.id, pin.id), '已取消置顶', 'conversation')
        }
      >
        {translate('取消置顶')}
      </button>
    </div>
  );
}

const pinSummary = ({ summary, messageId, messageStatus }: MessagePin, messages: MessageList): string =>
  summary ||
  (Array.from(messages).find(({ id }) => id === messageId)?.content ??
    (messageStatus === 'recalled' ? '原消息已撤回' : '原消息不在当前窗口，点「定位」加载'));
