import { asRecord, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import type { PublishSession } from './publishRecords.ts';

/** Travels with the navigation to the talk, which then goes on with this session without asking again. */
export interface TaskPublishEntryState {
  readonly taskPublishEntry: { readonly actor: string; readonly sessionId: string; readonly revision: string };
}

export const taskPublishEntryState = (actor: string, session: PublishSession | undefined): TaskPublishEntryState => ({
  taskPublishEntry: { actor, sessionId: session?.sessionId ?? '', revision: session?.publishRevision ?? '' },
});

/** Whether the session is still as it was when the launcher handed it over. */
export function isTaskPublishEntryFor(actor: string, session: PublishSession | undefined, entry: unknown): boolean {
  const wanted = taskPublishEntryState(actor, session).taskPublishEntry;
  const given = recordOrEmpty(entry);
  return Boolean(actor && asRecord(entry)) && Object.entries(wanted).every(([name, value]) => given[name] === value);
}
