export interface Polling {
  /** Without it only when the page becomes visible again. */
  readonly everyMs?: number;
  /** Never called again before it has ended. */
  readonly tick: () => unknown;
  readonly mayRun?: () => boolean;
  /** Also tick when the window gets the focus. */
  readonly onFocus?: boolean;
}

/** Ticks while the page is visible, and at once when it becomes visible again. Returns its stop. */
export function pollWhileVisible({ everyMs, tick, mayRun = () => true, onFocus = false }: Polling): () => void {
  let running = false;
  const poll = async () => {
    if (running || document.visibilityState !== 'visible' || !mayRun()) return;
    running = true;
    try {
      await tick();
    } catch {
      // The next tick tries again; a tick that wants to tell the user does so itself.
    } finally {
      running = false;
    }
  };
  const timer = everyMs && setInterval(poll, everyMs);
  document.addEventListener('visibilitychange', poll);
  if (onFocus) window.addEventListener('focus', poll);
  return () => {
    clearInterval(timer);
    document.removeEventListener('visibilitychange', poll);
    window.removeEventListener('focus', poll);
  };
}
