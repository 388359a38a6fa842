import { useEffect, useEffectEvent, useRef } from 'react';
import { useParams } from 'react-router';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { createSharedRead } from '#web/shared/async/sharedRead.ts';
import { createThrottle, hintsEveryMs } from '#web/shared/async/throttle.ts';
import { noticeArrivedEvent } from '#web/shared/navigation/unreadChanged.ts';
import { onReconnect } from './onReconnect.ts';
import { subscribeRealtime } from './subscribeRealtime.ts';
import { taskGroupOf } from './taskGroup.ts';

/** The `toldBy` of pages about orders and money: no message in a group tells of changes there, but the users concerned get a notice. */
export const toldByNotices = 'notices';

/**
 * Reads a page again when others may have changed what it shows:
 *
 * - When a message comes in the group that tells of it: `toldBy`, or the group of the task in the address. A user who is not in the group
 *   of the task has only the notices. Where the group is not known, any message may be about the page, which then reads at most every
 *   `hintsEveryMs`.
 * - When a notice comes, when the user comes back to the window, and every `everyMs`. A page that waits only for something that brings a
 *   notice can pass 0: the bell already asks for notices.
 *
 * Such a read must not disable what the user is about to press, so it waits until `mayRun` allows it. It is never left out because another
 * request was running: that one may have been answered before the change.
 */
export function useAutoRefresh(readAgain: () => unknown, mayRun: () => boolean, toldBy?: string, everyMs = 60_000): void {
  const { taskId } = useParams();
  const tick = useEffectEvent(readAgain);
  const isFree = useEffectEvent(mayRun);
  const findGroup = useEffectEvent(async () => toldBy || (taskId && ((await taskGroupOf(taskId)) || toldByNotices)));
  const owed = useRef<() => unknown>(undefined);
  useEffect(() => {
    const follow = createSharedRead(async () => {
      // A hidden page is read when it is seen again.
      if (document.visibilityState !== 'visible') return;
      owed.current = isFree() ? undefined : follow;
      try {
        if (!owed.current) await tick();
      } catch {
        // The next hint tries again. If the user has to know of a failure, `readAgain` tells them itself.
      }
    });
    const paced = createThrottle(follow, hintsEveryMs);
    let isLeft = false;
    const hear = async (conversationId: string) => {
      if (document.visibilityState !== 'visible') return;
      const group = await findGroup().catch(() => undefined);
      if (isLeft) return;
      if (!group) paced.ask();
      else if (conversationId === group) await follow();
    };
    const hearNotice = () => void follow();
    window.addEventListener(noticeArrivedEvent, hearNotice);
    const stopHearing = subscribeRealtime(
      ({ type, conversationId }) => void (type === 'im.message' && hear(conversationId)),
      onReconnect(paced.ask),
    );
    // `tick` does not wait for the read: a tick is skipped while the last one runs, and a user who comes back just then would see old data.
    const stopPolling = pollWhileVisible({ everyMs, tick: () => void follow(), onFocus: true });
    return () => {
      isLeft = true;
      window.removeEventListener(noticeArrivedEvent, hearNotice);
      stopHearing();
      stopPolling();
      paced.stop();
    };
  }, [everyMs]);
  useEffect(() => {
    if (isFree()) owed.current?.();
  });
}
