import { useEffect, useState } from 'react';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { inWindowTurn } from '#web/shared/async/windowLock.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import {
  type CommandOutcome,
  type CommandState,
  type CommandStore,
  createDurableCommand,
  type KeptCommand,
} from '#web/shared/commands/durableCommand.ts';
import { outcomeOf } from '#web/shared/commands/failure.ts';
import { runOperation } from '#web/shared/commands/runOperation.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { toastIfLeft } from '#web/shared/commands/toastIfLeft.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { useAccountGate } from '#web/shared/session/accountGate.ts';
import { currentUserId, newRequestId } from '#web/shared/session/sessionStore.ts';

/** Binds a page to the account that opened it. `onSwitch` gets what the page then says. */
export function useHealthOwner(onSwitch: (text: string) => void) {
  return useAccountGate(() => onSwitch('账号已切换，请重新进入'));
}

/** The writes of which at most one may be open. */
export type HealthSupportSlot = 'device' | 'contact' | 'plaza';

/** What was sent. Its receipt is what its user is told then. */
export interface HealthWrite extends KeptCommand<string> {
  readonly [field: string]: unknown;
}

export interface HealthSlotState extends CommandState<HealthWrite> {
  readonly notice: string;
  /** The id of the write that no window works on any more. If it is open still, its user has to look what became of it. */
  readonly left?: string | undefined;
}

/**
 * The writes of a health page. The service does not know them again when they are sent twice, but for those of the plaza. So what was left
 * open is not sent again: its user looks at the records, and lets go of it.
 */
export function createHealthSlot(slot: HealthSupportSlot) {
  const actor = currentUserId();
  let begun: { readonly requestId: string; readonly send: () => Promise<string>; readonly failed: string } | undefined;
  const command = createDurableCommand<HealthSlotState, HealthWrite, string>({
    initial: { busy: false, error: '', notice: '' },
    stored: () => followedNote(keyOf(slot), toHealthWrite),
    async send({ requestId }) {
      if (begun?.requestId !== requestId) throw new Error('上次操作回执未确认。');
      return begun.send();
    },
    readBack: async ({ receipt }) => receipt,
    tell: (outcome) => ({ ...toldOf(outcome, begun?.failed ?? ''), left: begun?.requestId }),
    // The lists hear of other windows by themselves.
    refresh: async (outcome) => outcome && tellOfEnd(slot),
  });
  const { getState, subscribe, change } = command;

  return {
    getState,
    subscribe,
    /**
     * Sends a write, unless the outcome of another one is open. To send the open one again, hand in its own record. `failed`: for a failure
     * that brings no text.
     */
    async guardedSlotWrite(record: object, send: () => Promise<string>, failed: string): Promise<boolean> {
      const write: HealthWrite = { requestId: newRequestId(), ...record };
      const { busy, held } = getState();
      if (busy || (held && held.requestId !== write.requestId)) return false;
      begun = { requestId: write.requestId, send, failed };
      change({ notice: '' });
      const end = command.carryOut(write);
      void inWindowTurn(workOn(slot), () => end);
      const outcome = await end;
      // Had it been carried out the first time, the service would have known it again.
      if (outcome.kind === 'unconfirmed' && outcomeOf(outcome.failure, { isRepeat: true }) !== 'unconfirmed') {
        await command.discard(write);
        change({ error: failureText(outcome.failure, failed) });
      }
      return outcome.kind === 'done';
    },
    /** Waits until no window works on the open write any more. */
    awaitEnd: (left: string) => inWindowTurn(workOn(slot), async () => change({ left })),
    /** For a write that a look at the records proves. */
    async provenWrite(send: () => Promise<string>, failed: string): Promise<void> {
      if (getState().busy) return;
      const isCurrent = () => currentUserId() === actor;
      const tell = toastIfLeft(command);
      await runOperation(async () => change({ notice: await send() }), {
        setRunning: (busy) => change({ busy }),
        setError: (error) => change({ error, notice: '' }),
        fallback: failed,
        isCurrent,
      });
      const { error, notice } = getState();
      if (isCurrent()) tell(error || notice, error !== '');
      tellOfEnd(slot);
    },
    /** Lets go of the open write once the user has seen what the service holds. Nothing is sent again. Gives whether it was let go. */
    async acknowledgeSlot(refresh: () => Promise<boolean>, question: string): Promise<boolean> {
      const { held } = getState();
      if (!held || !(await refresh()) || !(await businessDialog.confirm(question))) return false;
      if ((await command.discard(held)).kind === 'unconfirmed') return false;
      change({ notice: '已核对，可以开始新的操作' });
      return true;
    },
    /** Says what is wrong with what the user wants, before anything is sent; without a text, takes back what was said. */
    showProblem: (error: string) => change({ error, notice: '' }),
  };
}

function toldOf(outcome: CommandOutcome<HealthWrite, string>, failed: string): Partial<HealthSlotState> {
  switch (outcome.kind) {
    case 'done':
      return { notice: outcome.proof };
    case 'gone':
      return {};
    case 'unsaved':
      return { error: '本机无法保存操作记录，尚未提交，请检查浏览器存储设置' };
    case 'refused':
      return { error: failureText(outcome.failure, failed) };
    case 'unconfirmed':
      return { error: outcome.failure ? failureText(outcome.failure, failed) : '上次操作仍在进行，请稍后再核对' };
  }
}

const keyOf = (slot: HealthSupportSlot) => `telvaro-health-support:${currentUserId()}:${slot}`;

const workOn = (slot: HealthSupportSlot) => `${keyOf(slot)}:work`;

function toHealthWrite(value: unknown): HealthWrite {
  const row = recordOrEmpty(value);
  return { ...row, requestId: pickText(row, 'requestId', 'requestKey'), receipt: pickText(row, 'receipt') || undefined };
}

/** What was sent, until its outcome is known. The page may have been left and opened again: of its end this window hears as others do. */
export function followedNote<Command>(key: string, parse: (value: unknown) => Command | undefined): CommandStore<Command> {
  const stored = storedRecord('local', key, parse);
  const remove = () => {
    const isRemoved = stored.remove();
    tellThisWindow(key);
    return isRemoved;
  };
  return { ...stored, remove };
}

/** Changes whenever a write of the slot has ended. */
const endOf = (slot: HealthSupportSlot) => storedRecord('local', `${keyOf(slot)}:ended`, String);

/** Calls when a write has ended, in whichever window: what is on the page may be older than it. Returns its stop. */
export const onHealthWriteEnd = (slot: HealthSupportSlot, listener: () => void) => endOf(slot).watch(listener);

function tellOfEnd(slot: HealthSupportSlot): void {
  const end = endOf(slot);
  end.write(newRequestId());
  tellThisWindow(end.key);
}

/** The browser tells only the other windows. */
const tellThisWindow = (key: string) => window.dispatchEvent(new StorageEvent('storage', { key }));

export function useHealthSlot(slot: HealthSupportSlot) {
  const [writes] = useState(() => createHealthSlot(slot));
  useHealthOwner(writes.showProblem);
  const state = useController(writes);
  const { busy, held, left } = state;
  const openId = held?.requestId;
  useEffect(() => {
    if (openId) void writes.awaitEnd(openId);
  }, [writes, openId]);
  return {
    ...writes,
    ...state,
    /** Another write is under way in some window, or nobody knows what became of it. */
    isLocked: busy || held !== undefined,
    /** Nobody knows what became of the last write. */
    isOpen: held !== undefined && !busy && left === openId,
  };
}
