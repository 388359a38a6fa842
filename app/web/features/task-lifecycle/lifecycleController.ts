import { RequestError } from '#web/shared/api/requestError.ts';
import { type CommandState, createDurableCommand, type KeptCommand } from '#web/shared/commands/durableCommand.ts';
import { outcomeOf } from '#web/shared/commands/failure.ts';
import { isEqual } from '#web/shared/commands/mergeEdits.ts';
import { createRecordReader, type SeenRecord } from '#web/shared/commands/recordReader.ts';
import type { StoredRecord } from '#web/shared/commands/storedRecord.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';

/** What was sent, word for word. */
export interface LifecycleCommand<Payload, Receipt> extends KeptCommand<Receipt> {
  readonly payload: Payload;
}

/** A draft, and while its outcome is open the command that was made of it: one record, so that neither is there without the other. */
export interface LifecycleDraft<Payload, Receipt> {
  readonly pending?: LifecycleCommand<Payload, Receipt> | undefined;
}

interface LifecycleState<Data, Draft, Payload, Receipt> extends CommandState<LifecycleCommand<Payload, Receipt>>, SeenRecord<Data> {
  /** Present once the record was read. */
  readonly draft?: Draft | undefined;
  /** The command that was confirmed last. */
  readonly confirmed?: LifecycleCommand<Payload, Receipt> | undefined;
  readonly notice: string;
}

interface LifecycleTexts {
  /** For a failure that brings no text. */
  readonly unread: string;
  readonly refused: string;
  /** Nobody knows yet what became of the command. */
  readonly unconfirmed: string;
  /** It was answered, but the records do not show it. */
  readonly answered: string;
  /** It could not be written down, so it was not sent. */
  readonly unsaved: string;
  /** What was typed stands on the screen alone. */
  readonly undrafted: string;
  /** It is over, but its record stays on this computer: after a success, and behind the reason of a refusal. */
  readonly confirmedUnremoved: string;
  readonly refusedUnremoved: string;
}

interface LifecycleParts<Data, Draft, Payload, Receipt> {
  readonly read: (signal: AbortSignal) => Promise<Data>;
  readonly drafts: StoredRecord<Draft>;
  readonly draftOf: (data: Data) => Draft;
  /** Whether the service lets this user do it now. */
  readonly offers: (data: Data) => boolean;
  /** Fails with what is missing, and when the draft was made for another version. */
  readonly payload: (draft: Draft, data: Data) => Payload;
  /** Makes one request. Fails when the receipt speaks of something else. */
  readonly send: (command: LifecycleCommand<Payload, Receipt>) => Promise<Receipt>;
  /** Whether the service's records show this very command. */
  readonly confirms: (data: Data, command: LifecycleCommand<Payload, Receipt>) => boolean;
  readonly said: (command: LifecycleCommand<Payload, Receipt>, data: Data) => string;
  /** Where the record stands. What was said of a command goes once that is another place. */
  readonly stateOf: (data: Data) => string;
  /** For a command that was let go of: whether it has come true all the same, so that its draft is not for what comes next. */
  readonly isSpent?: (data: Data, command: LifecycleCommand<Payload, Receipt>) => boolean;
  readonly texts: LifecycleTexts;
}

/**
 * The controller of a page on which one side of a task delivers or decides. Draft and command wait on this computer until the service's
 * records show the command, for days if need be; while it is open the form is locked.
 */
export function createLifecycleController<Data, Draft extends LifecycleDraft<Payload, Receipt>, Payload extends object, Receipt>(
  parts: LifecycleParts<Data, Draft, Payload, Receipt>,
) {
  const { drafts, draftOf, offers, texts } = parts;
  const read: () => Promise<Data> = createRecordReader<Data>({
    read: (signal) => parts.read(signal).catch(closeLost),
    fallback: texts.unread,
    show(seen) {
      if (seen.data === undefined) return command.change(seen);
      const { data: before } = command.getState();
      const hasMoved = before !== undefined && parts.stateOf(before) !== parts.stateOf(seen.data);
      command.change({ ...seen, draft: draftFor(seen.data), ...(hasMoved && { confirmed: undefined, notice: '' }) });
    },
  });
  /** Whoever has lost the work finds no form for it any more, unless what they have sent is still open. */
  function closeLost(failure: unknown): never {
    const isLost = failure instanceof RequestError && [403, 404].includes(failure.code ?? 0);
    if (isLost && !drafts.read()?.pending) command.change({ data: undefined });
    throw failure;
  }
  /** A failure stands in the state. */
  const readAgain = () => read().catch(() => undefined);
  const isKept = ({ requestId }: LifecycleCommand<Payload, Receipt>) => drafts.read()?.pending?.requestId === requestId;
  /** What was written and the storage has refused. */
  let unsaved: Draft | undefined;
  const keptDraft = (): Draft | undefined => unsaved ?? drafts.read() ?? command.getState().draft;

  const command = createDurableCommand<LifecycleState<Data, Draft, Payload, Receipt>, LifecycleCommand<Payload, Receipt>, Data>({
    initial: { busy: false, error: '', notice: '', isReading: false, readError: '' },
    stored: () => ({
      ...drafts,
      read: () => drafts.read()?.pending,
      watch: (listener) =>
        drafts.watch(() => {
          listener();
          followDraft();
        }),
      write(pending) {
        const draft = keptDraft();
        return draft !== undefined && drafts.write({ ...draft, pending });
      },
      remove(isDone) {
        const draft = keptDraft();
        return isDone || !draft ? drafts.remove() : drafts.write({ ...draft, pending: undefined });
      },
    }),
    send: parts.send,
    async readBack(sent) {
      const data = await read();
      return parts.confirms(data, sent) ? data : undefined;
    },
    tell(outcome) {
      switch (outcome.kind) {
        case 'done':
          unsaved = undefined;
          return {
            confirmed: outcome.command,
            notice: parts.said(outcome.command, outcome.proof),
            draft: draftOf(outcome.proof),
            error: isKept(outcome.command) ? texts.confirmedUnremoved : '',
          };
        case 'refused':
          return { error: failureText(outcome.failure, texts.refused) + (isKept(outcome.command) ? texts.refusedUnremoved : '') };
        case 'unconfirmed':
          return { error: outcome.command?.receipt ? texts.answered : texts.unconfirmed + answerIn(outcome.failure) };
        case 'unsaved':
          return { error: texts.unsaved };
        case 'gone':
          return {};
      }
    },
    // The proof of a command, or that there is none, has just been read.
    refresh: async (outcome) => outcome?.kind !== 'done' && outcome?.kind !== 'unconfirmed' && readAgain(),
  });

  /**
   * What was written stays while something can be done with it; a draft that nobody has touched follows the record. The open command is
   * shown as `held`: an edit must not bring it back.
   */
  function draftFor(data: Data): Draft {
    const draft = unsaved ?? drafts.read();
    return draft && (draft.pending || offers(data)) ? { ...draft, pending: undefined } : draftOf(data);
  }

  /** All windows write on one draft. What this one still showed of it would take the place of what was typed in another since. */
  function followDraft() {
    const { data } = command.getState();
    if (data !== undefined) command.change({ draft: draftFor(data) });
  }

  /** What is to be sent, or what is missing. While a command is open, nothing is: it may be another window's, with another decision. */
  function prepare(): Payload | string | undefined {
    const { data, draft } = command.getState();
    if (data === undefined || !draft || drafts.read()?.pending || !offers(data)) return undefined;
    try {
      return parts.payload(draft, data);
    } catch (missing) {
      return failureText(missing, texts.refused);
    }
  }

  /** A repeat may have been refused for what was not true of the first sending, but the user wants to know. */
  const answerIn = (failure: unknown): string =>
    outcomeOf(failure) === 'unconfirmed' ? '' : `平台答复：${failureText(failure, texts.refused)}`;

  return {
    getState: command.getState,
    subscribe: command.subscribe,
    /** What was written and cannot be sent now. Whoever has lost the work may not even read the record. */
    unsent(): Draft | undefined {
      const { data, readError } = command.getState();
      const isClosed = data === undefined ? readError !== '' : !offers(data);
      const draft = isClosed ? (unsaved ?? drafts.read()) : undefined;
      return draft?.pending ? undefined : draft;
    },
    forgetUnsent() {
      unsaved = undefined;
      drafts.remove();
      // The page looks again what is left.
      command.change({});
    },
    async discard(shown: LifecycleCommand<Payload, Receipt>) {
      const sent = drafts.read();
      await command.discard(shown);
      const { held, data } = command.getState();
      const isAsSent = isEqual({ ...sent, pending: undefined }, { ...drafts.read(), pending: undefined });
      if (held || data === undefined || !isAsSent || !parts.isSpent?.(data, shown)) return;
      drafts.remove();
      followDraft();
    },
    /** Sends the open command again as it was sent first. */
    resume: command.resume,
    /** Reads the record, and looks whether it shows the command that is open. */
    async refresh() {
      if (!command.getState().held) return void (await readAgain());
      await command.check();
      const { data, readError } = command.getState();
      // Nothing was read while another window, or this page before it was left, is still at work on the command.
      if (data === undefined && !readError) await readAgain();
    },
    edit(fields: Partial<Draft>) {
      const { data, busy } = command.getState();
      // Another window may have written on the draft or sent it just now.
      const draft = keptDraft();
      if (data === undefined || !draft || busy || drafts.read()?.pending || !offers(data)) return;
      const edited = { ...draft, ...fields };
      unsaved = drafts.write(edited) ? undefined : edited;
      command.change({ draft: edited, confirmed: undefined, notice: '', error: unsaved ? texts.undrafted : '' });
    },
    /** What the user still has to do before the draft can be sent; empty when nothing is missing. */
    missing(): string {
      const payload = prepare();
      return typeof payload === 'string' ? payload : '';
    },
    async submit() {
      const payload = prepare();
      if (typeof payload === 'string') command.change({ error: payload });
      else if (payload) await command.carryOut({ requestId: newRequestId(), payload });
    },
  };
}
