import { Pin } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface ConversationPinRowProps {
  readonly title: string;
  readonly pinned: boolean;
  readonly canPin?: boolean;
  readonly active: boolean;
  readonly disabled: boolean;
  readonly pending: boolean;
  /** `is-unread`. */
  readonly className?: string;
  readonly onToggle: () => void;
  /** The button that opens the conversation. */
  readonly children: ReactNode;
}

/** One row of the conversation list, which can be kept at the top. */
export function ConversationPinRow({
  title,
  pinned,
  canPin = true,
  active,
  disabled,
  pending,
  className = '',
  onToggle,
  children,
}: ConversationPinRowProps) {
  const translate = useTranslate();
  return (
    <div className={`conversation-pin-row ${active ? 'is-active' : ''} ${pinned ? 'is-pinned' : ''} ${className}`}>
      {children}
      {canPin && (
        <button
          className="tv-button is-small is-icon tv-pin"
          type="button"
          aria-pressed={pinned}
          aria-label={`${translate(pinned ? '取消置顶会话：' : '置顶会话：')}${title}`}
          title={translate(pinned ? '取消置顶' : '置顶会话')}
          disabled={disabled}
          data-track="features/messaging/ConversationPinRow.onToggle"
          onClick={onToggle}
        >
          {pending ? <span className="tv-spinner" aria-hidden="true" /> : <Pin className="tv-icon is-small" aria-hidden />}
        </button>
      )}
    </div>
  );
}
