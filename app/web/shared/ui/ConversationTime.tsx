import { useSyncExternalStore } from 'react';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { formatConversationTime } from '#web/shared/format/serviceTime.ts';

interface ConversationTimeProps {
  /** A time of the service. */
  readonly at: string;
  readonly title?: string;
}

/** The hour of what was said today. Past midnight it becomes the date, in a window that stays open and has nothing new to draw. */
export const ConversationTime = ({ at, title }: ConversationTimeProps) => (
  <time title={title}>{useSyncExternalStore(onEachMinute, () => formatConversationTime(at))}</time>
);

const shown = new Set<() => void>();
let stop = () => {};

/** One clock for all: a long conversation shows hundreds of them. */
function onEachMinute(tick: () => void) {
  if (shown.size === 0) stop = pollWhileVisible({ everyMs: 60_000, tick: () => shown.forEach((follow) => void follow()) });
  shown.add(tick);
  return () => {
    shown.delete(tick);
    if (shown.size === 0) stop();
  };
}
