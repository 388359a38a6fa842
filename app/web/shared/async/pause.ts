/** Waits, and ends early when the signal aborts. */
export const pause = (ms: number, signal: AbortSignal) =>
  new Promise<void>((end) => {
    const endWait = () => {
      clearTimeout(timer);
      signal.removeEventListener('abort', endWait);
      end();
    };
    const timer = setTimeout(endWait, ms);
    if (signal.aborted) endWait();
    else signal.addEventListener('abort', endWait);
  });
