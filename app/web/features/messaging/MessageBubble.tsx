/*
 * Draws one chat message: the sender's initial and name, the text and the time. The delivery
 * status is added only to the user's own messages, and not to one that was recalled. The component
 * keeps no state, so all it shows comes from `message`.
 */
import { memo } from 'react';
import type { ChatMessage } from './chatMessages.ts';
import type { ConversationDetail } from './conversations.ts';
import { deliveryStatusLabel } from './imLabels.ts';
import { formatConversationTime } from './messageTimes.ts';

/**
 * What can be asked of the parent for a message. Nearly all callbacks get the message itself;
 * `onJumpToMessage` gets only an id.
 */
export interface MessageBubbleActions {
  readonly onReply: (message: ChatMessage) => void;
  readonly onForward: (message: ChatMessage) => void;
  readonly onRecall: (message: ChatMessage) => void;
  readonly onEdit: (message: ChatMessage) => void;
  readonly onHide: (message: ChatMessage) => void;
  readonly onSave: (message: ChatMessage, later: boolean) => void;
  readonly onPin: (message: ChatMessage, announcement: boolean) => void;
  readonly onReport: (message: ChatMessage) => void;
  readonly onReaction: (message: ChatMessage, code: string) => void;
  readonly onJumpToMessage: (messageId: string) => void;
}

interface MessageBubbleProps {
  /**
   * `memo` compares by identity, so a changed message must arrive as a new object; one changed in
   * place would not be drawn again.
   */
  readonly message: ChatMessage;
  readonly detail: ConversationDetail;
  /** An action on this message runs. */
  readonly pending: boolean;
  /**
   * Should be the same object from render to render. A new one each time would have every bubble
   * drawn again.
   */
  readonly actions: MessageBubbleActions;
}

/** Not built yet, but for text: one message. Drawn again only when one of its properties is another. */
export const MessageBubble = memo(({ message }: MessageBubbleProps) => (
  <article className={`tv-message${message.mine ? ' is-mine' : ''}`}>
    <span className="tv-avatar" aria-hidden="true">
      {message.senderName.slice(0, 1)}
    </span>
    <span className="tv-message-name">{message.senderName}</span>
    <div className="tv-bubble">
      <p>{message.content}</p>
    </div>
    <div className="tv-message-meta">
      <time>{formatConversationTime(message.createdAt)}</time>
      {message.mine && !message.recalled && <span>{deliveryStatusLabel(message.deliveryStatus)}</span>}
    </div>
  </article>
));
