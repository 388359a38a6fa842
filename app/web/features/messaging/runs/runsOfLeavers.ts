import { sendBeforeSignOut } from '#web/shared/account/keepSignIn.ts';
import { onSignOut } from '#web/shared/session/accountWatch.ts';
import { takeOutRuns } from './runJournal.ts';
import { recordRun } from './runRecording.ts';

/**
 * The next one at this computer is somebody else: what agents were told, and have answered, leaves the browser's storage as soon as their
 * user signs out. The service still hears of it, under the sign-in that ends. Without a network it does so later, and until then only the
 * memory of this window holds the words. They are lost if it is closed before that; kept on the disk, anybody could read them.
 * Returns its stop.
 */
export const recordRunsOfLeavers = (): (() => void) =>
  onSignOut((userId, accessToken) => {
    for (const run of takeOutRuns(userId)) void sendBeforeSignOut(() => recordRun(userId, run, { accessToken }));
  });
