import { asRecord, type Row } from '#web/shared/api/answerReaders.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { newRecordKey } from './newRecord.ts';
import { storedRecord } from './storedRecord.ts';

/**
 * Takes over an open command that an earlier version of the client has stored under a key and in a form of its own. Otherwise nobody would
 * look whether it took effect, and its user would do the same once more.
 */
export function migrateOldCommand(storedAs: string, formerKey: (actor: string) => string, toCommand: (former: Row) => Row): void {
  const actor = currentUserId() ?? '';
  const former = storedRecord('local', formerKey(actor), asRecord);
  const open = storedRecord('local', newRecordKey(actor, storedAs), asRecord);
  const command = former.read();
  if (command && !open.read() && open.write(toCommand(command))) former.remove();
}
