import type { ConversationSummary } from './conversations.ts';

export interface NotificationConversationProps {
  readonly conversation: Pick<ConversationSummary, 'id' | 'title'>;
  /** On narrow windows the list may stand in its place. */
  readonly visible: boolean;
  readonly onBack: () => void;
  /** Notices were read: counts have to be read again. */
  readonly onRead: () => void;
}

/** Not built yet: the notices of the platform or of the health service. */
export const NotificationConversation = ({ conversation }: NotificationConversationProps) => (
  <header className="tv-chat-head">
    <div>
      <h2 className="tv-cut">{conversation.title}</h2>
    </div>
  </header>
);

/** The two conversations in which only the platform writes. */
export const isNoticeConversation = (id: string): boolean => id === '-1000' || id === '-1002';
