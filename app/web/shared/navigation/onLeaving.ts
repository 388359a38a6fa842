/**
 * For an effect that lasts as long as the page: calls `leave` at its end. A reload ends no effect, and can come while the next page is
 * still being opened, so it counts too.
 */
export function onLeaving(leave: (isReload: boolean) => void): () => void {
  const reload = () => leave(true);
  window.addEventListener('pagehide', reload);
  return () => {
    window.removeEventListener('pagehide', reload);
    leave(false);
  };
}
