import type { ChatMessage } from './chatMessages.ts';
import type { PrivateRun } from './privateRuns.ts';

export type TimelineEntry =
  | { readonly kind: 'public'; readonly message: ChatMessage }
  | { readonly kind: 'private'; readonly run: PrivateRun; readonly part: 'instruction' | 'reply' };

/** Not built yet: puts private runs between the messages. A conversation may have 20,000 messages, and this runs with each new one. */
export const mergeRunTimeline = (messages: Iterable<ChatMessage>, _runs: readonly PrivateRun[]): readonly TimelineEntry[] =>
  Array.from(messages, (message) => ({ kind: 'public', message }));
