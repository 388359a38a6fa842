import { pause } from './pause.ts';

export interface Polling {
  /** Without it, it only ticks when the page becomes visible again. */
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
  const ending = new AbortController();
  const { signal } = ending;
  const pollAfterClick = async () => {
    await endOfClick(signal);
    if (!signal.aborted) await poll();
  };
  const timer = everyMs && setInterval(poll, everyMs);
  document.addEventListener('visibilitychange', poll, { signal });
  if (onFocus) window.addEventListener('focus', pollAfterClick, { signal });
  return () => {
    clearInterval(timer);
    ending.abort();
  };
}

/** The press that brings the window to the front follows the focus event within this time. */
const pressMs = 50;

/** Waits until the click that brought the window to the front is over: if a tick disabled the pressed button, its click would be lost. */
async function endOfClick(signal: AbortSignal): Promise<void> {
  let release: Promise<unknown> | undefined;
  const awaitRelease = () => {
    release = new Promise((resolve) => {
      for (const end of ['pointerup', 'pointercancel']) window.addEventListener(end, resolve, { once: true, capture: true, signal });
      signal.addEventListener('abort', resolve, { once: true });
    });
  };
  window.addEventListener('pointerdown', awaitRelease, { once: true, capture: true, signal });
  await pause(pressMs, signal);
  window.removeEventListener('pointerdown', awaitRelease, { capture: true });
  await release;
  // The click itself follows right after the release.
  await pause(0, signal);
}
