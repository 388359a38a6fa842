import { asRecord } from '#web/shared/api/answerReaders.ts';
import { withWindowLock } from '#web/shared/async/windowLock.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import type { FinishedRun } from './runRecording.ts';

/**
 * What the service is still to be told of a user's runs. A run stands here from its start: the window may close before it has
 * ended, and neither the instruction nor the reply may be lost with it.
 */
export const unrecordedRun = (userId: string, requestId: string) =>
  storedRecord('local', keyOf(userId, requestId), (value) => (isFinishedRun(value) ? value : undefined));

/** Works on a run unless somebody does already, in this window or in another one. */
export const workOnRun = (requestId: string, work: () => Promise<void>): Promise<void> =>
  withWindowLock(`telvaro-private-run:${requestId}`, async (isFree) => {
    if (isFree) await work();
  });

/** Goes on with what nobody works on any more. */
export function takeOverRuns(userId: string, work: (run: FinishedRun) => Promise<void>): void {
  // Without locks it may still be another window's.
  if (!navigator.locks) return;
  for (const requestId of unrecordedIds(userId)) {
    void workOnRun(requestId, async () => {
      const run = unrecordedRun(userId, requestId).read();
      if (run) await work(run);
    });
  }
}

/** Takes what stands here of a user out of the browser's storage. */
export const takeOutRuns = (userId: string): readonly FinishedRun[] =>
  unrecordedIds(userId).flatMap((requestId) => {
    const entry = unrecordedRun(userId, requestId);
    const run = entry.read();
    entry.remove();
    return run ?? [];
  });

function unrecordedIds(userId: string): readonly string[] {
  const prefix = keyOf(userId, '');
  return Object.keys(localStorage).flatMap((key) => (key.startsWith(prefix) ? key.slice(prefix.length) : []));
}

const keyOf = (userId: string, requestId: string) => `telvaro-private-run-v1:${userId}:${requestId}`;

function isFinishedRun(value: unknown): value is FinishedRun {
  const { record, files } = asRecord(value) ?? {};
  return asRecord(record) !== undefined && Array.isArray(files);
}
