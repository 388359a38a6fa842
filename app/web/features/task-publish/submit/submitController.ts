import { useEffect, useMemo } from 'react';
import { createPublishPanel, type PanelOperation, type PublishPanelState, startPanel } from '#web/features/task-publish/publishPanel.ts';
import type { PublishSession } from '#web/features/task-publish/publishRecords.ts';
import type { PublishTask } from '#web/features/task-publish/publishTask.ts';
import {
  PublishBundleError,
  type PublishBundleTexts,
  readLinkedSession,
  readOwnTask,
} from '#web/features/task-publish/readPublishBundle.ts';
import type { TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { taskPublishApi } from '#web/features/task-publish/taskPublishApi.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { type CommandOutcome, type CommandState, createDurableCommand } from '#web/shared/commands/durableCommand.ts';
import { payloadSignature } from '#web/shared/commands/requestKeys.ts';
import type { StoredRecord } from '#web/shared/commands/storedRecord.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { destinationOf, hasDestination, isDecidedSince, type SubmitCommand } from './submitCommand.ts';

/** What there is to see of a task that was submitted: nothing is left to do here, the service goes on with it, or that has failed. */
type SubmittedPhase = 'complete' | 'working' | 'failed';

export interface SubmitState<Command> extends PublishPanelState<SubmittedPhase> {
  /** The task as it was read last, and the session in which it is written. */
  readonly detail?: PublishTask | undefined;
  readonly active?: PublishSession | undefined;
  /** The command whose outcome is open. In the phase `ready` the next confirmation carries it on. */
  readonly held?: Command | undefined;
  /** The command whose outcome was read last. */
  readonly confirmed?: Command | undefined;
}

/** What the user is told of a task that can't be submitted now. */
export type Standing = Pick<PublishPanelState<SubmittedPhase>, 'phase'> & Partial<Pick<PublishPanelState, 'notice' | 'error'>>;

/** Both are empty until the draft was saved to the account. */
export interface SubmitLink {
  readonly sessionId: BusinessId | '';
  readonly taskId: BusinessId | '';
}

interface Bundle {
  readonly detail: PublishTask;
  readonly active: PublishSession;
}

interface SubmitControllerParts<Command> extends SubmitLink {
  readonly stored: StoredRecord<Command>;
  /** Makes one request, at once. */
  readonly send: (command: Command) => Promise<unknown>;
  /** Whether the task has become what the command asked for. */
  readonly confirms: (task: PublishTask, command: Command) => boolean;
  /** Nothing while the task can be submitted. With an open command there is always something to say. */
  readonly standingOf: (task: PublishTask, open: Command | undefined) => Standing | undefined;
  /** Whether sending the open command again would still do what the user has confirmed. */
  readonly canRepeat: (command: Command, bundle: Bundle) => boolean;
  /** Also reads the list of node drafts, which must say the same as the session. */
  readonly nodeList: boolean;
  readonly texts: PublishBundleTexts & Readonly<Record<'fallback' | 'moved' | 'destination' | 'unrepeatable' | 'repeatable', string>>;
}

/**
 * What both roads into the review stand on. A submission takes two steps: who will see the task is set and read back, which may be done
 * any number of times; then the task itself moves on, once. Success is what the task shows.
 */
export function createSubmitController<Command extends SubmitCommand>(parts: SubmitControllerParts<Command>) {
  const { sessionId, taskId, stored, confirms, standingOf, canRepeat, nodeList, texts } = parts;
  const initial: SubmitState<Command> = startPanel;
  const panel = createPublishPanel<SubmitState<Command>, Command>({ initial, pending: stored, fallback: texts.fallback });
  const { getState, change, succeeds, carriesOut } = panel;

  const readTask = (signal?: AbortSignal) => readOwnTask({ taskId, texts, signal });
  const readSession = (signal?: AbortSignal) => readLinkedSession({ sessionId, taskId, texts, nodeList, signal });

  type Outcome = CommandOutcome<Command, PublishTask>;
  const command = createDurableCommand<CommandState<Command>, Command, PublishTask>({
    initial: { busy: false, error: '', notice: '' },
    stored: () => stored,
    send: (wanted) => parts.send(wanted).then(() => true as const),
    async readBack(sent) {
      const task = await readTask();
      return confirms(task, sent) || isDecidedSince(task, sent) ? task : undefined;
    },
    tell: () => ({}),
    refresh: async () => {},
  });

  /** How the task stands now. Here an open command ends, once the task shows what became of it. */
  async function look({ still, signal }: Waiting, ended?: Outcome): Promise<Partial<SubmitState<Command>>> {
    const outcome = ended ?? (stored.read() && (await still(command.lookUnasked())));
    const done = outcome?.kind === 'done' ? outcome : undefined;
    const detail = done?.proof ?? (await still(readTask(signal)));
    const held = stored.read();
    const seen = { detail, held, ...(done && { confirmed: done.command }) };
    const standing = standingOf(detail, held);
    if (standing) return { ...seen, ...standing };
    try {
      const active = await still(readSession(signal));
      return { ...seen, active, phase: 'ready', ...(done && { notice: '上次提交的审核已有结果，请先核对审核记录。' }) };
    } catch (failure) {
      if (!(failure instanceof PublishBundleError)) throw failure;
      return { ...seen, phase: failure.phase, error: failure.message };
    }
  }

  /** What became of the command. */
  async function settle(operation: PanelOperation<Command>, running: Promise<Outcome>) {
    const outcome = await operation.still(running);
    change({ held: stored.read() });
    if (outcome.kind === 'refused') throw outcome.failure;
    if (outcome.kind === 'unsaved') throw new Error('本机无法保存提交记录，尚未提交。请检查浏览器存储设置。');
    return look(operation, outcome);
  }

  async function setDestination({ still, signal }: PanelOperation<Command>, wanted: Command) {
    const { revision: expectedRevision, sessionId: publishSessionId } = wanted;
    await still(taskPublishApi.setVisibility(wanted.taskId, destinationOf(wanted), { publishSessionId, expectedRevision, signal }));
    const detail = await still(readTask(signal));
    const { publishRevision } = await still(readSession(signal));
    const isSet = hasDestination(detail, wanted) && publishRevision === expectedRevision && !standingOf(detail, undefined);
    if (!isSet) throw new PublishBundleError('conflict', texts.destination);
  }

  return {
    getState,
    subscribe: panel.subscribe,
    refuse: panel.refuse,
    read: () => succeeds((operation) => look(operation)),
    /** Reads again without a word, so that whoever is typing isn't disturbed. What happens meanwhile counts. */
    async reread() {
      const before = getState();
      if (before.busy || (before.phase === 'ready' && before.held)) return;
      const seen = await look({ still: (wait) => wait });
      if (getState() !== before) return;
      // Why the last step has failed is still true.
      const isUnmoved = seen.phase === before.phase && (seen.phase === 'ready' || seen.phase === 'unknown');
      const { notice, error } = isUnmoved ? before : { notice: '', error: '', ...seen };
      change({ ...seen, notice, error });
    },
    /** Another window may have begun a command, or brought it to its end. */
    watch: (listener: () => void) => stored.watch(listener),

    /** `prepare` makes the command out of what the account holds, and fails with what is missing. `beforeWrite` runs before anything is sent. */
    async submit(prepare: (bundle: Bundle) => Command, beforeWrite: () => void): Promise<boolean> {
      if (getState().phase !== 'ready') return false;
      return carriesOut(async (operation) => {
        const { still, signal } = operation;
        const detail = await still(readTask(signal));
        // Another window has submitted it.
        if (standingOf(detail, undefined)) return look(operation);
        const active = await still(readSession(signal));
        if (active.publishRevision !== getState().active?.publishRevision) throw new PublishBundleError('conflict', texts.moved);
        let wanted: Command;
        try {
          wanted = prepare({ detail, active });
        } catch (missing) {
          // The user can mend it where they are.
          return { detail, active, error: failureText(missing, texts.fallback) };
        }
        const open = stored.read();
        if (open && contentOf(open) !== contentOf(wanted)) throw new Error('未知确认不得修改发布内容后重试，请核对原请求。');
        beforeWrite();
        try {
          await setDestination(operation, wanted);
        } catch (failure) {
          // Another window may be submitting it at the same moment.
          const seen = await look(operation);
          if (seen.phase === 'ready') throw failure;
          return seen;
        }
        return settle(operation, command.carryOut(wanted));
      });
    },
    /** For a command on a task that is submitted already. `prepare` gives nothing when it can't be carried out any more. */
    act: (prepare: (detail: PublishTask) => Command | undefined, refusal: string) =>
      carriesOut(async (operation) => {
        const wanted = prepare(await operation.still(readTask(operation.signal)));
        return wanted ? settle(operation, command.carryOut(wanted)) : { ...(await look(operation)), error: refusal };
      }),
    /** Looks whether the open command can be sent again. The user then confirms it once more, and it goes out under its first id. */
    recover: () =>
      succeeds(async (operation) => {
        const seen = await look(operation);
        const { detail, held } = seen;
        if (!detail || !held) return seen;
        const active = await operation.still(readSession(operation.signal));
        const isUnmoved = hasDestination(detail, held) && active.publishRevision === held.revision && !standingOf(detail, undefined);
        if (!isUnmoved || !canRepeat(held, { detail, active })) return { ...seen, error: texts.unrepeatable };
        return { detail, held, active, phase: 'ready', notice: texts.repeatable };
      }),
    /** Lets go of the command that the user was shown, unless the task shows it after all. */
    discard: (shown: Command) =>
      succeeds(async (operation) => {
        const outcome = await operation.still(command.discard(shown));
        return look(operation, outcome.kind === 'done' ? outcome : undefined);
      }),
  };
}

type SubmitController<Command extends SubmitCommand> = ReturnType<typeof createSubmitController<Command>>;

interface Waiting extends Pick<PanelOperation<never>, 'still'> {
  readonly signal?: AbortSignal;
}

/** What the user has decided on, whenever it was sent. */
const contentOf = <Command extends SubmitCommand>(command: Command) =>
  payloadSignature({ ...command, requestId: undefined, receipt: undefined, decidedReview: undefined });

/** The controller of this user's draft, read at once. What was confirmed on it is carried out though the page is left. */
export function useSubmitController<Command extends SubmitCommand, Made extends Omit<SubmitController<Command>, 'submit' | 'act'>>(
  create: (link: SubmitLink) => Made & Pick<SubmitController<Command>, 'getState'>,
  { serverSessionId: sessionId = '', serverTaskId: taskId = '' }: TaskPublishDraft,
): Made & SubmitState<Command> {
  const userId = useCurrentUserId();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another user starts afresh.
  const controller = useMemo(() => create({ sessionId, taskId }), [create, sessionId, taskId, userId]);
  useEffect(() => {
    void controller.read();
    return controller.watch(() => void controller.reread().catch(() => {}));
  }, [controller]);
  return { ...controller, ...useController(controller) };
}
