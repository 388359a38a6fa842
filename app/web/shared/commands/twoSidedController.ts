import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { currentUserId, newRequestId } from '#web/shared/session/sessionStore.ts';
import { createControllerFrame } from './controllerFrame.ts';
import { outcomeOf } from './failure.ts';
import { createRecordReader, type SeenRecord } from './recordReader.ts';
import { payloadSignature } from './requestKeys.ts';
import type { RecordPart } from './sharedRecord.ts';
import { storedRecord } from './storedRecord.ts';
import { doneText, toastIfLeft } from './toastIfLeft.ts';

/** What the user has decided on, made of the record and the draft as they saw them. */
export type Decision<Draft, Data = unknown> = DecidedStep & Proof<Draft, Data>;

interface DecidedStep {
  /** What is decided. Other content is another decision; the same again is the same command, and is sent again word for word. */
  readonly content: unknown;
  /** Asked before it is sent. */
  readonly question?: string;
  /** Makes one request. Gives the text for the user, or fails when the answer is about something else. */
  readonly send: (requestId: string) => Promise<string>;
  /** What is said when the answer was lost and a later reading shows that it is done. By default a general text. */
  readonly landed?: string;
}

/**
 * `confirms`: whether a record that is read later shows just this decision (`isAsSent.ts`), and not something that the other side has done. So
 * after a lost answer the user is not asked to do it again. Without `confirms`, a step that is no longer offered counts as done. That is not
 * enough where the user has written something: so `clears`, which takes it out of the draft once it is done, needs `confirms`.
 */
export type Proof<Draft, Data> =
  | { readonly clears: Partial<Draft>; readonly confirms: (data: Data) => boolean }
  | { readonly clears?: undefined; readonly confirms?: (data: Data) => boolean };

/** Fails with what is missing. */
export type Action<Data, Draft> = (data: Data, draft: Draft) => Decision<Draft, Data>;

export interface TwoSidedState<Data, Draft, Name> extends SeenRecord<Data> {
  readonly draft: Draft;
  /** The action that runs. */
  readonly busy?: Name | undefined;
  /** What `notice` and `error` speak of: the action that was sent last, and its request id. */
  readonly sent?: { readonly name: Name; readonly requestId: string };
  readonly notice: string;
  readonly error: string;
  /** The record has changed since the user began. Nothing is sent until it was read again, or the user has looked through it. */
  readonly moved?: 'unread' | 'unseen' | undefined;
}

interface OwnRecord<Data> {
  readonly read: (signal: AbortSignal) => Promise<Data>;
  /** For a reading that fails without a text. */
  readonly fallback: string;
}

interface TwoSidedParts<Data, Draft, Name extends string> {
  readonly draft: Draft;
  /** The name under which what is written waits in this window for its writer, though the page was left or reloaded. */
  readonly keptAs?: string;
  /** Whether the service lets this user do it now. */
  readonly offers: (data: Data, name: Name) => boolean;
  readonly actions: Readonly<Record<Name, Action<Data, Draft>>>;
  readonly explain: (failure: unknown, name: Name, requestId: string) => string;
  /** Names the record to a user who has left, where the name of the page does not say which one it is. */
  readonly nameOf?: (data: Data) => string;
  /**
   * What the user has to have read before they decide. When it changes, a user who has begun to write, or to answer in a dialog, has to
   * look at it first; and the same words are then another decision.
   */
  readonly versions?: (data: Data) => unknown;
  /** False while the draft is put aside or can no longer be sent. The user looks through changes once they come back to it. */
  readonly isInHand?: (draft: Draft, data: Data) => boolean;
  /** For a service that checks no version, and would apply an action to whatever the record is by now: it is read before each one. */
  readonly readsFirst?: boolean;
  /** What is said when an action has failed, but the record shows that it need not be done any more. */
  readonly landed?: (data: Data) => string;
  /**
   * With this, a refused decision gets a new request id when tried again. Without it, the decision keeps its id, and all that it sends,
   * until it succeeds.
   */
  readonly endsWhenRefused?: boolean;
}

/**
 * The controller of a page on which two sides move one record through its states. Each agrees to what they have read, and to nothing that
 * the other one has put in its place since. The service takes each step once: so a command is kept only while its page is open, and does
 * not lock the form. What has to outlive the page stands on `durableCommand.ts`.
 */
export function createTwoSidedController<Data, Draft extends object, Name extends string>(
  parts: (OwnRecord<Data> | { readonly record: RecordPart<Data> }) & TwoSidedParts<Data, Draft, Name>,
) {
  const { offers, actions, explain, nameOf, versions, isInHand = () => true, readsFirst, landed, endsWhenRefused } = parts;
  const kept = parts.keptAs ? storedRecord('session', `telvaro-draft-v1:${currentUserId()}:${parts.keptAs}`, wordsOf) : undefined;
  const { isCurrent, getState, subscribe, hasSubscribers, update, run } = createControllerFrame<TwoSidedState<Data, Draft, Name>>({
    initial: { draft: { ...parts.draft, ...kept?.read() }, isReading: false, readError: '', notice: '', error: '' },
    watch() {
      // A user who was elsewhere has been told of a success there. An error is also shown here.
      if (getState().busy === undefined) change({ notice: '' });
      return forgetSaid;
    },
  });
  const isBegun = () => payloadSignature(getState().draft) !== payloadSignature(parts.draft);
  function change(fields: Partial<TwoSidedState<Data, Draft, Name>>) {
    update((state) => ({ ...state, ...fields }));
    if (!fields.draft) return;
    if (isBegun()) kept?.write(wordsOf(fields.draft));
    else kept?.remove();
  }

  /** A user who leaves the page has read what was said. If an action still runs, they are told how it ends. */
  function forgetSaid(): void {
    if (getState().busy === undefined) change({ notice: '', error: '' });
  }

  /** The versions that the user has looked through. */
  let looked: string | undefined;
  /** The commands that were sent and may have been done, by the signature of their decision. */
  const open = new Map<string, { readonly requestId: string; readonly decision: Decision<Draft, Data> }>();
  /** A decision whose answer was lost, with the draft as it was sent. */
  let lost: { readonly identity: string; readonly decision: Decision<Draft, Data>; readonly sent: Draft } | undefined;

  const signatureOf = (data: Data) => payloadSignature(versions?.(data) ?? null);
  const show = (seen: Partial<SeenRecord<Data>>) => {
    if (seen.data === undefined) return change(seen);
    const shown = signatureOf(seen.data);
    if (lost?.decision.confirms?.(seen.data)) {
      const draft = clearSent(getState().draft, lost.sent, lost.decision.clears);
      const notice = landedText(lost.decision, seen.data);
      open.delete(lost.identity);
      lost = undefined;
      looked = shown;
      return change({ ...seen, notice, error: '', moved: undefined, draft });
    }
    if (looked === shown) return change({ ...seen, moved: undefined });
    // What was said of the older record is cleared. But while an action runs, it has made the changes itself.
    const said = looked === undefined || getState().busy !== undefined ? {} : { notice: '', error: '' };
    const mustLook = looked !== undefined && isBegun() && isInHand(getState().draft, seen.data);
    if (mustLook) return change({ ...seen, ...said, moved: 'unseen' });
    looked = shown;
    change({ ...seen, ...said, moved: undefined });
  };
  const landedText = ({ landed: own }: Decision<Draft, Data>, seen: Data): string => own ?? landed?.(seen) ?? doneText;
  const read = 'record' in parts ? parts.record.join(show) : createRecordReader<Data>({ ...parts, show });
  /** Never fails: the state tells why the record could not be read. */
  const refresh = () => read().catch(() => undefined);

  /** Gives the decision, or a text that says why there is none. */
  function decide(name: Name, data: Data): Decision<Draft, Data> | string {
    if (!offers(data, name)) return notOffered;
    try {
      return actions[name](data, getState().draft);
    } catch (missing) {
      return failureText(missing, '内容不完整');
    }
  }

  /** Does what the user asks for, unless something else runs. Gives whether it is done, so that its dialog may close. */
  async function perform(name: Name): Promise<boolean> {
    let isDone = false;
    await run(async () => {
      const { data, moved, draft: sent } = getState();
      if (data === undefined) return;
      const decision = moved ? notLooked : decide(name, data);
      if (typeof decision === 'string') return change({ error: decision });
      const identity = payloadSignature([name, decision.content, versions?.(data)]);
      const earlier = open.get(identity);
      const command = earlier ?? { requestId: newRequestId(), decision };
      /** The command itself has changed the record: a user who goes on writing need not look through that. */
      const finish = (notice: string, seen?: Data) => {
        isDone = true;
        open.delete(identity);
        looked = seen && signatureOf(seen);
        change({ notice, error: '', moved: undefined, draft: clearSent(getState().draft, sent, decision.clears) });
      };
      /** Ends an action that is no longer offered. An earlier sending may be the reason, unless `confirms` says that it was not done. */
      const conclude = (seen: Data) =>
        command.decision.confirms?.(seen) === false ? change({ error: notOffered }) : finish(landedText(command.decision, seen), seen);

      /** Whether an earlier sending may have arrived. */
      let mayBeDone = false;
      const tell = toastIfLeft({ hasSubscribers }, nameOf?.(data));
      change({ busy: name, error: '', notice: '' });
      try {
        if (decision.question && !(await businessDialog.confirm(decision.question))) return;
        if (!isCurrent()) return;
        const now = readsFirst ? await refresh() : getState().data;
        if (!isCurrent()) return;
        if (now === undefined) return change({ error: getState().readError });
        if (earlier && !offers(now, name)) return conclude(now);
        if (signatureOf(now) !== signatureOf(data)) return change({ error: notLooked });
        // Here a refused command keeps its id. After another decision it must not come back under that id, or it would be refused for ever.
        if (!endsWhenRefused) open.clear();
        open.set(identity, command);
        mayBeDone = lost?.identity === identity;
        lost = undefined;
        change({ sent: { name, requestId: command.requestId } });
        const notice = await command.decision.send(command.requestId);
        if (!isCurrent()) return;
        finish(notice);
        await refresh();
      } catch (failure) {
        if (!isCurrent()) return;
        const { confirms } = command.decision;
        const outcome = outcomeOf(failure, { isRepeat: earlier !== undefined });
        const isLost = outcome === 'unconfirmed';
        if (isLost) lost = { identity, decision: command.decision, sent };
        else if (endsWhenRefused) open.delete(identity);
        if (versions && outcome === 'conflict') change({ moved: 'unread' });
        const seen = isLost && versions && !landed && !confirms ? undefined : await refresh();
        if (!isCurrent()) return;
        const isFound = seen !== undefined && confirms?.(seen) === true;
        const isOver = seen !== undefined && !offers(seen, name);
        // What was refused the only time that it was sent has not been done, and its text stays for another try. But another window may
        // have done the same.
        const mayBeDoneNow = isOver ? isFound || isLost || mayBeDone : isFound && isLost;
        if (seen !== undefined && mayBeDoneNow) conclude(seen);
        else change({ error: explain(failure, name, command.requestId) });
      } finally {
        // After a sign-out too: the user may sign in again and come back to this page.
        change({ busy: undefined });
        if (isCurrent()) {
          const { error, notice } = getState();
          tell(error || notice || (isDone ? doneText : ''), error !== '');
        }
      }
    });
    return isDone;
  }

  /** The user has looked through the newer record and goes on with it. What was open belonged to the older one. */
  function adopt(clears: Partial<Draft> = {}) {
    const { data, draft, moved } = getState();
    if (data === undefined || moved !== 'unseen') return;
    looked = signatureOf(data);
    open.clear();
    lost = undefined;
    change({ moved: undefined, error: '', draft: { ...draft, ...clears } });
  }

  return {
    getState,
    subscribe,
    refresh,
    perform,
    adopt,
    /** Clears the error: the user has seen it. */
    clearError: () => change({ error: '' }),
    edit(fields: Partial<Draft>) {
      change({ draft: { ...getState().draft, ...fields } });
      const { draft, data } = getState();
      // With an empty form and no open dialog, the user has begun nothing that a change of the record could concern.
      if (!isBegun() || (data !== undefined && !isInHand(draft, data))) adopt();
    },
    /** What the user still has to do before the action can be sent; empty when nothing is missing. */
    missing(name: Name): string {
      const { data } = getState();
      const decision = data !== undefined && decide(name, data);
      return typeof decision === 'string' ? decision : '';
    },
  };
}

/** Nothing runs, and no error waits for its user. Otherwise the page shows this same controller when they come back. */
export function isAtRest({ getState }: { getState(): Pick<TwoSidedState<unknown, unknown, string>, 'busy' | 'error'> }): boolean {
  const { busy, error } = getState();
  return busy === undefined && error === '';
}

const notOffered = '当前状态已不能进行此操作，请按最新内容继续。';
const notLooked = '内容已有变化，尚未提交。请先核对最新内容，再重新操作。';

/** Keeps texts and choices, but no ticked boxes: what was agreed to belongs to the record as it was, and is agreed to anew. */
const wordsOf = (draft: unknown): Readonly<Record<string, unknown>> =>
  Object.fromEntries(Object.entries(recordOrEmpty(draft)).filter(([, value]) => [value].flat().every((one) => typeof one === 'string')));

/** Empties the fields that were sent, unless the user has changed them meanwhile. */
function clearSent<Draft extends object>(draft: Draft, sent: Draft, clears: Partial<Draft> = {}): Draft {
  const isAsSent = ([name]: [string, unknown]) => Reflect.get(draft, name) === Reflect.get(sent, name);
  return { ...draft, ...Object.fromEntries(Object.entries(clears).filter(isAsSent)) };
}
