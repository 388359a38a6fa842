import { useEffect, useState } from 'react';
import { callDurationText } from './callRules.ts';

/** How long the call has lasted, second by second; empty before it began. */
export function useCallElapsed(startedAt: number): string {
  const [now, setNow] = useState(startedAt);
  useEffect(() => {
    if (!startedAt) return;
    const tick = () => setNow(Date.now());
    tick();
    const timer = setInterval(tick, 1_000);
    return () => clearInterval(timer);
  }, [startedAt]);
  return startedAt ? callDurationText(Math.floor((now - startedAt) / 1_000)) : '';
}
