import { ArrowDown, ArrowUp, CircleAlert } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface EmptyTimelineProps {
  readonly loading: boolean;
  readonly error: string;
  readonly onRetry: () => void;
}

export function EmptyTimeline({ loading, error, onRetry }: EmptyTimelineProps) {
  const translate = useTranslate();
  if (loading) {
    return (
      <p className="messages-note" role="status">
        <span className="tv-spinner" aria-hidden="true" />
        {translate('正在同步消息游标')}
      </p>
    );
  }
  if (error) {
    return (
      <div className="messages-note is-error" role="alert">
        <CircleAlert className="tv-icon" aria-hidden />
        {error}
        <button className="tv-button is-small" type="button" data-track="pages/MessagesPage.loadConversation" onClick={onRetry}>
          {translate('重试')}
        </button>
      </div>
    );
  }
  return <p className="messages-note">{translate('当前会话还没有消息')}</p>;
}

/** For the keyboard, and for another try after a failure: scrolling fetches older messages by itself. */
export function OlderButton({ loading, onLoad }: { readonly loading: boolean; readonly onLoad: () => void }) {
  const translate = useTranslate();
  return (
    <button
      className="tv-button is-small messages-older"
      type="button"
      disabled={loading}
      data-track="pages/MessagesPage.loadOlderMessages"
      onClick={onLoad}
    >
      {loading && <span className="tv-spinner" aria-hidden="true" />}
      {translate('加载更早的消息')}
    </button>
  );
}

export function NewMessages({ count, onShow }: { readonly count: number; readonly onShow: () => void }) {
  const translate = useTranslate();
  if (count === 0) return null;
  return (
    <button className="tv-button is-small is-primary" type="button" data-track="pages/MessagesPage.setNewMessageCount" onClick={onShow}>
      <ArrowDown className="tv-icon is-small" aria-hidden />
      {count} {translate('条新消息')}
    </button>
  );
}

interface BackToUnreadProps {
  /** The way is being read. */
  readonly seeking: boolean;
  readonly onGo: () => void;
}

export function BackToUnread({ seeking, onGo }: BackToUnreadProps) {
  const translate = useTranslate();
  if (seeking) {
    return (
      <span className="tv-toast-item" role="status">
        <span className="tv-spinner" aria-hidden="true" />
        {translate('正在读取…')}
      </span>
    );
  }
  return (
    <button className="tv-button is-small" type="button" data-track="pages/MessagesPage.jumpToUnread" onClick={onGo}>
      <ArrowUp className="tv-icon is-small" aria-hidden />
      {translate('回到未读')}
    </button>
  );
}
