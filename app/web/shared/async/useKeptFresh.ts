import { useEffect, useEffectEvent } from 'react';
import { subscribeRealtime } from '#web/shared/realtime/subscribeRealtime.ts';
import { pollWhileVisible } from './pollWhileVisible.ts';
import { createSharedRead } from './sharedRead.ts';

/**
 * Most of what others do with a task or an appointment leaves a line in its group, and that comes with a hint. Of the rest nothing tells.
 * So a page about one reads again with each line, when its user comes back to it, and by the clock.
 * A reading that nobody asked for must not disable what the user is about to press.
 */
export function useKeptFresh(readAgain: () => unknown, mayRun: () => boolean): void {
  const tick = useEffectEvent(readAgain);
  const isFree = useEffectEvent(mayRun);
  useEffect(() => {
    const follow = createSharedRead(async () => {
      try {
        if (document.visibilityState === 'visible' && isFree()) await tick();
      } catch {
        // The next line tries again; a reading that wants to tell the user does so itself.
      }
    });
    const stopHearing = subscribeRealtime(({ type }) => void (type === 'im.message' && follow()));
    const stopPolling = pollWhileVisible({ everyMs: 60_000, tick: () => tick(), mayRun: () => isFree(), onFocus: true });
    return () => {
      stopHearing();
      stopPolling();
    };
  }, []);
}
