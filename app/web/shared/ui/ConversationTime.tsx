import { useSyncExternalStore } from 'react';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { formatConversationTime } from '#web/shared/format/serviceTime.ts';

interface ConversationTimeProps {
  /** A time of the service. */
  readonly at: string;
  readonly title?: string;
}

/**
 * The hour of a message from today, later its date. Checked every minute, because past midnight nothing else may draw an open window again.
 */
export const ConversationTime = ({ at, title }: ConversationTimeProps) => (
  <time title={title}>{useSyncExternalStore(onEachMinute, () => formatConversationTime(at))}</time>
);

const shown = new Set<() => void>();
let stop = () => {};

/** One clock for all, because a long conversation shows hundreds of times. */
function onEachMinute(tick: () => void) {
  if (shown.size === 0) stop = pollWhileVisible({ everyMs: 60_000, tick: () => shown.forEach((follow) => void follow()) });
  shown.add(tick);
  return () => {
    shown.delete(tick);
    if (shown.size === 0) stop();
  };
}
