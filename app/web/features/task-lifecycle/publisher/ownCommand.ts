import { type Asked, confirmShown } from '#web/features/task-lifecycle/confirmShown.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { toastIfLeft } from '#web/shared/commands/toastIfLeft.ts';
import { type CommandOutcome, type CommandSpec, lostAnswerText, publisherCommandJournalFor } from './publisherJournal.ts';

interface OwnCommandState<Receipt> {
  readonly busy: boolean;
  readonly error: string;
  /** Once it is in force. */
  readonly receipt?: Receipt | undefined;
}

interface OwnCommandTexts<Receipt> {
  /** The title of the task or node. */
  readonly about: string;
  readonly done: (receipt: Receipt) => string;
  readonly undone: (outcome: Exclude<CommandOutcome<Receipt>, { status: 'done' }>) => string;
}

/** A command of the publisher's that has a panel to itself: it says there what became of it. */
export function createOwnCommand<Receipt>(taskId: BusinessId, spec: CommandSpec<Receipt>, texts: OwnCommandTexts<Receipt>) {
  const journal = publisherCommandJournalFor(taskId);
  const frame = createControllerFrame<OwnCommandState<Receipt>>({ initial: { busy: false, error: '' } });
  const { getState, subscribe, set, isCurrent } = frame;
  const setBusy = (busy: boolean) => set({ busy });

  return {
    getState,
    subscribe,
    /** Whether nobody knows what became of the last one. */
    isOpen: () => journal.pending(spec),
    /** `onEnd` follows what has changed. The receipt is there when the command is in force. */
    async perform<Seen>(asked: Omit<Asked<Seen>, 'setBusy'>, onEnd: (receipt?: Receipt) => unknown) {
      const tell = toastIfLeft(frame, `「${texts.about}」`);
      // Whoever was asked anew and says no still sees the old state behind the question.
      if (!(await confirmShown({ ...asked, setBusy }))) return void onEnd();
      set({ busy: true, error: '' });
      const outcome = await journal.run(spec, () => set({ error: lostAnswerText(spec.label) }));
      setBusy(false);
      if (!outcome || !isCurrent()) return;
      const receipt = outcome.status === 'done' ? outcome.receipt : undefined;
      const error = outcome.status === 'done' ? '' : texts.undone(outcome);
      set({ error, receipt });
      tell(error || (receipt ? texts.done(receipt) : ''), error !== '');
      if (outcome.status !== 'pending') onEnd(receipt);
    },
  };
}
