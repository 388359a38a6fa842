/** As `onStatus` of `subscribeRealtime`, for whoever reads again once hints can come: nobody told of what happened before. */
export function afterSilence(readAgain: () => void): (connected: boolean) => void {
  let isDeaf = false;
  return (connected) => {
    if (connected && isDeaf) readAgain();
    isDeaf = !connected;
  };
}
