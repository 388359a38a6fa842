import { useEffect, useEffectEvent } from 'react';

/** Tries again what has failed when the network is back: the page frame says that the window does so by itself. */
export function useOnceOnline(hasFailed: boolean, tryAgain: () => void): void {
  const run = useEffectEvent(tryAgain);
  useEffect(() => {
    if (!hasFailed) return;
    const onOnline = () => run();
    window.addEventListener('online', onOnline);
    return () => window.removeEventListener('online', onOnline);
  }, [hasFailed]);
}
