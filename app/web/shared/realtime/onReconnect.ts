/** An `onStatus` for `subscribeRealtime` that reads again after a broken connection: no hint told of what happened meanwhile. */
export function onReconnect(readAgain: () => void): (connected: boolean) => void {
  let isDeaf = false;
  return (connected) => {
    if (connected && isDeaf) readAgain();
    isDeaf = !connected;
  };
}
