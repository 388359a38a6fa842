import { RequestError, staleSessionError } from '#web/shared/api/requestError.ts';
import { inWindowTurn } from '#web/shared/async/windowLock.ts';
import { captureUser } from '#web/shared/session/sessionStore.ts';
import { confirmOverwrite } from './confirmOverwrite.ts';
import { type Edits, mergeEdits, rebaseEdits } from './mergeEdits.ts';

interface WriteOverNewest<Form> {
  /** The same for all windows that may write the record. */
  readonly name: string;
  readonly edits: Edits<Form>;
  readonly read: () => Promise<Form>;
  /** `newest`: the record that is written over. */
  readonly write: (form: Form, newest: Form) => Promise<unknown>;
}

/**
 * Saves the user's changes over the newest state of a record that the service takes as a whole. Windows that save at the same time would
 * undo each other's changes, so they take turns. None waits while a user is being asked, and the record may change once more meanwhile.
 */
export async function writeOverNewest<Form>({ name, edits, read, write }: WriteOverNewest<Form>): Promise<void> {
  const isCurrent = captureUser();
  const writeUnlessDisputed = async ({ before, typed }: Edits<Form>): Promise<void> => {
    const rival = await inWindowTurn(name, async () => {
      const newest = await read();
      if (!isCurrent()) throw staleSessionError();
      const merged = rebaseEdits({ before, typed }, newest);
      if (merged.isDisputed) return { newest };
      await write(merged.typed, newest);
      return undefined;
    });
    if (!rival) return;
    if (!(await confirmOverwrite(true))) throw new RequestError('尚未保存，你的填写已保留。', { code: 409, httpStatus: 409 });
    await writeUnlessDisputed({ before: rival.newest, typed: mergeEdits(before, typed, rival.newest) });
  };
  await writeUnlessDisputed(edits);
}
