import { isSystemNotice } from '#web/features/messaging/chatMessages.ts';
import { parseServiceTime } from '#web/shared/format/serviceTime.ts';
import type { TimelineEntry } from './runTimeline.ts';
import type { MarkedIds } from './unreadMark.ts';

/** After a longer pause it matters again when something was said. */
const longestPauseMs = 5 * 60_000;

/** Whether one message follows right on another by the same sender, so that who and when are said once for both. The unread mark parts them. */
export function followsOn(before: TimelineEntry | undefined, after: TimelineEntry | undefined, marked: MarkedIds): boolean {
  if (before?.kind !== 'public' || after?.kind !== 'public') return false;
  const [one, other] = [before.message, after.message];
  if (marked.includes(other.id) || isSystemNotice(one) || isSystemNotice(other)) return false;
  const pauseMs = parseServiceTime(other.createdAt) - parseServiceTime(one.createdAt);
  return one.mine === other.mine && one.senderId === other.senderId && pauseMs <= longestPauseMs;
}
