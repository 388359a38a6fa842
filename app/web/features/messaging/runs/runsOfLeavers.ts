import { holdSignIn } from '#web/shared/account/heldSignIn.ts';
import { isRefusal } from '#web/shared/api/requestError.ts';
import { onSignOut } from '#web/shared/session/accountWatch.ts';
import { takeOutRuns } from './runJournal.ts';
import { type FinishedRun, recordRun } from './runRecording.ts';

/**
 * The next one at this computer is somebody else: what agents were told, and have answered, leaves the browser's storage as soon as their
 * user signs out. The service still hears of it, under the sign-in that ends. Without a network it does so later, and until then only the
 * memory of this window holds the words. They are lost if it is closed before that; kept on the disk, anybody could read them.
 * Returns its stop.
 */
export const recordRunsOfLeavers = (): (() => void) =>
  onSignOut((userId, accessToken) => {
    for (const run of takeOutRuns(userId)) recordLast(userId, run, accessToken);
  });

function recordLast(userId: string, run: FinishedRun, accessToken: string): void {
  const settled = new AbortController();
  const tell = () =>
    holdSignIn(
      recordRun(userId, run, { accessToken }).then(
        () => settled.abort(),
        (failure) => isRefusal(failure) && settled.abort(),
      ),
    );
  // Before the end of the sign-in itself, which waits for the network too.
  window.addEventListener('online', tell, { signal: settled.signal });
  tell();
}
