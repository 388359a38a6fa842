import { asRecord } from '#web/shared/api/answerReaders.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { type CaseInputs, noInputs } from './workflowActions.ts';
import type { CaseStart } from './workflowApi.ts';
import type { WorkflowEvent } from './workflowRecords.ts';

/** The events that are written down before they leave: a dispatch for all windows, the others for the one that sent it. */
const keptKinds: Readonly<Record<string, 'local' | 'session'>> = {
  sim_dispatch: 'local',
  prepare: 'session',
  confirm: 'session',
  reconcile: 'session',
};

/** What the browser keeps of a user's cases. */
export function createCaseStore(userId: string) {
  const base = `tv-workflow-case:${userId}`;
  const unresolvedDispatch = storedWord(`${base}:unresolved-dispatch`);
  const pendingIn = (area: 'local' | 'session', caseId: string) => storedRecord(area, `${base}:pending:${caseId}`, toEvent);

  return {
    currentCase: storedWord(base),
    pack: storedWord(`${base}:pack`),
    /** A case is begun again with the very same body. */
    startOf: (caseId: string) =>
      storedRecord('local', `${base}:create:${caseId}`, (value) =>
        asRecord(value)?.case_id === caseId ? (value as CaseStart) : undefined,
      ),
    inputsOf: (caseId: string) => storedRecord('session', `${base}:inputs:${caseId}`, toInputs),

    /** The case whose dispatch nobody has confirmed yet; empty when there is none. */
    unresolvedCase(): string {
      const caseId = unresolvedDispatch.read();
      return caseId && pendingIn('local', caseId).read() ? caseId : '';
    },
    pendingOf: (caseId: string) => pendingIn('local', caseId).read() ?? pendingIn('session', caseId).read(),
    /** When this gives false, the event must not be sent. */
    keepPending(caseId: string, event: WorkflowEvent): boolean {
      const area = keptKinds[event.kind];
      return !area || (pendingIn(area, caseId).write(event) && (area === 'session' || unresolvedDispatch.write(caseId)));
    },
    dropPending(caseId: string, { event_id }: WorkflowEvent): void {
      // Another window may wait for an event of its own.
      for (const area of ['local', 'session'] as const) {
        const pending = pendingIn(area, caseId);
        if (pending.read()?.event_id === event_id) pending.remove();
      }
      if (unresolvedDispatch.read() === caseId && !pendingIn('local', caseId).read()) unresolvedDispatch.remove();
    },
  };
}

function toEvent(value: unknown): WorkflowEvent | undefined {
  const event = asRecord(value);
  const isWhole = Object.hasOwn(keptKinds, String(event?.kind)) && Number.isInteger(event?.expected_revision);
  return isWhole && typeof event?.event_id === 'string' ? (value as WorkflowEvent) : undefined;
}

const toInputs = (value: unknown): CaseInputs => ({ ...noInputs, ...asRecord(value) });

/** A bare word in the storage that all windows share; empty when there is none. */
function storedWord(key: string) {
  const attempt = <Result>(act: () => Result, refused: Result): Result => {
    try {
      return act();
    } catch {
      return refused;
    }
  };
  return {
    read: () => attempt(() => localStorage.getItem(key) ?? '', ''),
    write: (word: string) =>
      attempt(() => {
        localStorage.setItem(key, word);
        return true;
      }, false),
    remove: () => attempt(() => localStorage.removeItem(key), undefined),
  };
}
