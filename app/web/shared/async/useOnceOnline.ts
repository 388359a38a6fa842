import { useEffect, useEffectEvent } from 'react';

/** Tries again what has failed once the network is back, as the offline note of the page frame promises. */
export function useOnceOnline(hasFailed: boolean, tryAgain: () => void): void {
  const run = useEffectEvent(tryAgain);
  useEffect(() => {
    if (!hasFailed) return;
    const onOnline = () => run();
    window.addEventListener('online', onOnline);
    return () => window.removeEventListener('online', onOnline);
  }, [hasFailed]);
}
