import { asRecord, type Row } from '#web/shared/api/answerReaders.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';
import { storedRecord } from './storedRecord.ts';

/** Which command of a task. `param` tells two of the same kind apart. */
export interface JournalCommand {
  readonly command: string;
  readonly param?: string;
}

/** A command that was begun and whose outcome is not known, with whatever else was noted of it. */
export interface JournalEntry extends Row {
  readonly requestId: string;
}

interface CommandJournalOptions {
  /** Ends with ":". */
  readonly prefix: string;
  readonly actor: string;
  readonly taskId: string;
  readonly requestId?: () => string;
  readonly now?: () => number;
}

const dayMs = 24 * 60 * 60 * 1000;

/**
 * Remembers for a day, in this window, under which request id a command was sent, so that whoever presses the same button again
 * after a lost answer repeats that command instead of beginning another one. What moves money stands on `durableCommand.ts`.
 */
export function createCommandJournal({ prefix, actor, taskId, requestId = newRequestId, now = Date.now }: CommandJournalOptions) {
  /** For as long as the page stands, in case the storage refuses. */
  const remembered = new Map<string, JournalEntry>();
  let isRunning = false;

  function slotOf({ command, param }: JournalCommand) {
    const owner = { v: 1, actor, taskId, command, ...(param !== undefined && { param }) };
    const readLive = (value: unknown): JournalEntry | undefined => {
      const entry = asRecord(value);
      const isOwn = entry && Object.entries(owner).every(([name, own]) => entry[name] === own);
      return isOwn && isRequestId(entry.requestId) && isTimely(entry, now()) ? { ...entry, requestId: entry.requestId } : undefined;
    };
    const key = prefix + [actor, taskId, command, ...(param === undefined ? [] : [param])].join(':');
    return { key, owner, readLive, stored: storedRecord('session', key, readLive) };
  }

  function peek(command: JournalCommand): JournalEntry | undefined {
    const { key, readLive, stored } = slotOf(command);
    const entry = stored.read() ?? readLive(remembered.get(key));
    if (!entry) end(command);
    return entry;
  }

  function end(command: JournalCommand): void {
    const { key, stored } = slotOf(command);
    remembered.delete(key);
    stored.remove();
  }

  return {
    peek,
    /** The open command, or a new one with these notes. Called right before the request. */
    begin(command: JournalCommand, notes: Row = {}): JournalEntry {
      const open = peek(command);
      if (open) return open;
      const { key, owner, stored } = slotOf(command);
      const createdAt = now();
      const entry = { ...notes, ...owner, requestId: requestId(), createdAt, expiresAt: createdAt + dayMs };
      remembered.set(key, entry);
      stored.write(entry);
      return entry;
    },
    /** The outcome is known. */
    end,
    /** One command at a time. Nothing when another one runs. */
    async perform<Outcome>(operation: () => Promise<Outcome>): Promise<Outcome | undefined> {
      if (isRunning) return undefined;
      isRunning = true;
      try {
        return await operation();
      } finally {
        isRunning = false;
      }
    },
  };
}

const isRequestId = (value: unknown): value is string => typeof value === 'string' && /^[\w.:-]{8,64}$/.test(value);

const isTimely = ({ createdAt, expiresAt }: Row, now: number): boolean =>
  typeof createdAt === 'number' && typeof expiresAt === 'number' && expiresAt > now && expiresAt - createdAt <= dayMs;
