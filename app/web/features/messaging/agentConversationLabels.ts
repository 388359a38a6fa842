import type { ConversationSummary } from './conversations.ts';

interface LabelTexts {
  readonly typeLabel: (conversation: ConversationSummary) => string;
  readonly timeLabel: (time: string) => string;
  readonly archivedLabel?: string;
}

/** Not built yet, but for titles: the conversations in which an agent can be called, by labels that tell them apart. */
export const agentConversationLabels = (conversations: readonly ConversationSummary[], _texts: LabelTexts) =>
  conversations.filter(({ canChat }) => canChat).map(({ id, title }) => ({ id, label: title }));
