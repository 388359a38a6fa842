/**
 * Calls `leave` when the page is left. Use it in an effect that lasts as long as the page, and return its result there. A reload runs no
 * cleanup of effects, and may come while the next page is still being opened, so `pagehide` counts as well.
 */
export function onLeaving(leave: (isReload: boolean) => void): () => void {
  const reload = () => leave(true);
  window.addEventListener('pagehide', reload);
  return () => {
    window.removeEventListener('pagehide', reload);
    leave(false);
  };
}
