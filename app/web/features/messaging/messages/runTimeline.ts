import type { ChatMessage } from '#web/features/messaging/chatMessages.ts';
import { boundary, type MessageList } from '#web/features/messaging/messageList.ts';
import type { PrivateRun } from '#web/features/messaging/runs/privateRuns.ts';
import { parseServiceTime } from '#web/shared/format/serviceTime.ts';

export type TimelineEntry =
  | { readonly kind: 'public'; readonly message: ChatMessage }
  | { readonly kind: 'private'; readonly run: PrivateRun; readonly part: 'instruction' | 'reply' };

/**
 * Puts each part of a private run where its time is among the messages, and what still goes on after all of them.
 * While older messages are still to be read, `isWhole` is false and the runs from before them wait too.
 */
export function mergeRunTimeline(messages: MessageList, runs: readonly PrivateRun[], isWhole: boolean): readonly TimelineEntry[] {
  const entries = messages.chunks.flatMap(entriesOf);
  const recorded = runs.filter(({ liveRunId }) => !liveRunId).flatMap(timedParts);
  // From the last one on, so that the places of the others stay what they are.
  for (const { time, entry } of recorded.sort((one, other) => one.time - other.time).reverse()) {
    const index = boundary(messages, ({ createdAt }) => parseServiceTime(createdAt) > time);
    if (isWhole || index > 0) entries.splice(index, 0, entry);
  }
  entries.push(...runs.filter(({ liveRunId }) => liveRunId).flatMap(partsOf));
  return entries;
}

const known = new WeakMap<readonly ChatMessage[], readonly TimelineEntry[]>();

/** Made once for each chunk: this runs with every new message, and a conversation may have 20,000. */
function entriesOf(chunk: readonly ChatMessage[]): readonly TimelineEntry[] {
  const entries = known.get(chunk) ?? chunk.map((message) => ({ kind: 'public', message }));
  known.set(chunk, entries);
  return entries;
}

const partsOf = (run: PrivateRun): readonly TimelineEntry[] => [
  { kind: 'private', run, part: 'instruction' },
  { kind: 'private', run, part: 'reply' },
];

function timedParts(run: PrivateRun) {
  const asked = parseServiceTime(run.createTime);
  const times = [asked, Math.max(asked, parseServiceTime(run.updateTime))];
  return partsOf(run).map((entry, at) => ({ entry, time: times[at] ?? 0 }));
}
