import type { ChatMessage } from '#web/features/messaging/chatMessages.ts';

interface FdeConversationBarProps {
  readonly conversationId: string;
  readonly messages: Iterable<ChatMessage>;
}

/** Not built yet: the case that a conversation with the cloud FDE is about. Other conversations have no such bar. */
export const FdeConversationBar = (_: FdeConversationBarProps) => null;
