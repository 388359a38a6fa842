import { useEffect, useEffectEvent } from 'react';
import { pollWhileVisible } from './pollWhileVisible.ts';

/**
 * No hint tells what others do with a task or an order. So a page about one reads again when its user comes back to it, and by the clock.
 * A reading that nobody asked for must not disable what the user is about to press.
 */
export function useKeptFresh(readAgain: () => unknown, mayRun: () => boolean): void {
  const tick = useEffectEvent(readAgain);
  const isFree = useEffectEvent(mayRun);
  useEffect(() => pollWhileVisible({ everyMs: 60_000, tick: () => tick(), mayRun: () => isFree(), onFocus: true }), []);
}
