/*
 * Builds a label for each conversation that can be written to, and lengthens it only where it is
 * shared. Title, type and archive mark come first, then topic and time for those that still agree,
 * and last the id. The order of the input is kept.
 */
import { type ConversationSummary, noMessages } from '#web/features/messaging/conversations.ts';

interface LabelTexts {
  readonly typeLabel: (conversation: ConversationSummary) => string;
  readonly timeLabel: (time: string) => string;
  /**
   * Stands in the label of an archived conversation; 已归档 if left out.
   */
  readonly archivedLabel?: string;
}

interface Labelled {
  readonly conversation: ConversationSummary;
  readonly label: string;
}

/** The conversations in which an agent can be called, by labels that tell them apart. */
export function agentConversationLabels(conversations: readonly ConversationSummary[], texts: LabelTexts) {
  const { typeLabel, timeLabel, archivedLabel = '已归档' } = texts;
  const plain = conversations
    .filter(({ canChat }) => canChat)
    .map((conversation) => {
      const { title, archived } = conversation;
      return { conversation, label: joined(title, typeLabel(conversation), archived && archivedLabel) };
    });
  const detailed = tellApart(plain, (conversation) => joined(shorten(topicOf(conversation)), timeLabel(conversation.updatedAt)));
  // The second round counts the lengthened labels anew, so a conversation that its topic already
  // sets apart gets no id.
  return tellApart(detailed, ({ id }) => `#${id}`).map(({ conversation: { id }, label }) => ({ id, label }));
}

/** Adds a detail to each label that several conversations share. */
function tellApart(rows: readonly Labelled[], detailOf: (conversation: ConversationSummary) => string): readonly Labelled[] {
  // Counted before a label is changed, so all that share one get the detail, the first included.
  const counts = new Map<string, number>();
  for (const { label } of rows) counts.set(label, (counts.get(label) ?? 0) + 1);
  return rows.map(({ conversation, label }) => ({
    conversation,
    label: counts.get(label) === 1 ? label : joined(label, detailOf(conversation)),
  }));
}

/**
 * The title of the business context, unless it merely repeats the conversation's, else the last
 * message. The placeholder for no messages gives '', which joined drops.
 */
function topicOf({ title, summary, businessContext }: ConversationSummary): string {
  if (businessContext?.title && businessContext.title !== title) return businessContext.title;
  return summary === noMessages ? '' : summary;
}

const longestTopic = 16;

/**
 * White space is folded before measuring. A text of 20 characters becomes its first 16 and an
 * ellipsis.
 */
function shorten(text: string): string {
  const folded = text.replace(/\s+/g, ' ').trim();
  return folded.length > longestTopic ? `${folded.slice(0, longestTopic)}…` : folded;
}

const joined = (...parts: readonly (string | false)[]) => parts.filter(Boolean).join(' · ');
