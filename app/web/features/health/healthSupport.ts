import { useState } from 'react';
import { asRecord, type Row } from '#web/shared/api/answerReaders.ts';
import { createControllerFrame, useController } from '#web/shared/commands/controllerFrame.ts';
import { outcomeOf } from '#web/shared/commands/failure.ts';
import { createOperations } from '#web/shared/commands/runOperation.ts';
import { type StoredRecord, storedRecord } from '#web/shared/commands/storedRecord.ts';
import { useAccountGate } from '#web/shared/session/accountGate.ts';
import { captureSession, currentUserId, newRequestId } from '#web/shared/session/sessionStore.ts';
import { businessDialog } from '#web/shared/ui/dialogs/businessDialog.ts';

/** Binds a page to the account that opened it. `onSwitch` gets what the page then says. */
export function useHealthOwner(onSwitch: (text: string) => void) {
  return useAccountGate(() => onSwitch('账号已切换，请重新进入'));
}

/** The writes of which at most one may be open. */
export type HealthSupportSlot = 'device' | 'contact' | 'plaza';

const noteOf = (slot: string) => storedRecord('local', `telvaro-health-support:${currentUserId()}:${slot}`, asRecord);
/** Changes whenever a write of the slot has ended. */
const endOf = (slot: HealthSupportSlot) => noteOf(`${slot}:ended`);

/** Calls when a write has ended, in whichever window: what is on the page may be older than it. Returns its stop. */
export const onHealthWriteEnd = (slot: HealthSupportSlot, listener: () => void) => endOf(slot).watch(listener);

export interface HealthSlotState {
  readonly isBusy: boolean;
  /** What was sent and nobody knows the outcome of. Until it is settled nothing else can be sent. */
  readonly open: Row | undefined;
  readonly error: string;
  readonly notice: string;
}

interface WriteTexts<Answer> {
  readonly done: string | ((answer: Answer) => string);
  /** For a failure that brings no text. */
  readonly failed: string;
  /** Whether what the service holds shows that a write which failed was not carried out, though its answer does not say so. */
  readonly isUndone?: (failure: unknown) => Promise<boolean>;
}

/**
 * The writes of a health page. The service does not know them again when they are sent twice. So each is noted down before it leaves, and
 * the note stays until the outcome is certain, though the window is closed.
 */
export function createHealthSlot(slot: HealthSupportSlot) {
  const [stored, ended] = [noteOf(slot), endOf(slot)];
  const { getState, subscribe, update, run } = createControllerFrame<HealthSlotState>({
    initial: { isBusy: false, open: stored.read(), error: '', notice: '' },
    isCurrent: captureSession(),
    watch: () => stored.watch(follow),
  });
  /** Once another window has settled the open write, it does not matter any more why its outcome was unknown. */
  const follow = () =>
    update((state) => {
      const open = stored.read();
      return { ...state, open, error: state.open && !open ? '' : state.error };
    });
  const change = (fields: Partial<HealthSlotState>) => update((state) => ({ ...state, ...fields }));
  const operate = createOperations(run, { setRunning: (isBusy) => change({ isBusy }), setError: (error) => change({ error, notice: '' }) });

  /** `settled`: the outcome of this one is known. */
  function end(settled?: Row) {
    // Another window may have written down something of its own meanwhile: that stays.
    if (settled && stored.read()?.requestKey === settled.requestKey) stored.remove();
    change({ open: stored.read() });
    ended.write({ id: newRequestId() });
    tellThisWindow(stored);
    tellThisWindow(ended);
  }

  /** Gives whether the write was carried out. */
  async function send<Answer>(call: () => Promise<Answer>, { done, failed, isUndone }: WriteTexts<Answer>, record?: Row): Promise<boolean> {
    let isDone = false;
    await operate(async (_signal, alive) => {
      const open = stored.read();
      if (record && open && open.requestKey !== record.requestKey) return change({ open });
      if (record && !stored.write(record)) throw new Error('本机无法保存操作记录，尚未提交，请检查浏览器存储设置');
      try {
        const answer = await call();
        // The note of another account stays for its owner.
        if (!alive()) return;
        end(record);
        change({ notice: typeof done === 'string' ? done : done(answer) });
        isDone = true;
      } catch (failure) {
        const isRefused = outcomeOf(failure, { isRepeat: open !== undefined }) !== 'unconfirmed';
        const isOver = isRefused || (await isUndone?.(failure).catch(() => false));
        if (alive()) end(isOver ? record : undefined);
        throw failure;
      }
    }, failed);
    return isDone;
  }

  return {
    getState,
    subscribe,
    /** Sends a write, unless the outcome of another one is open. To send the open one again, hand in its own record. */
    guardedSlotWrite: <Answer>(record: object, call: () => Promise<Answer>, texts: WriteTexts<Answer>) =>
      send(call, texts, { requestKey: newRequestId(), ...record }),
    /** For a write that does no harm when it is sent twice. */
    plainWrite: <Answer>(call: () => Promise<Answer>, texts: WriteTexts<Answer>) => send(call, texts),
    /** Lets go of the open write once the user has seen what the service holds. Nothing is sent again. Gives whether it was let go. */
    async acknowledgeSlot(reload: () => Promise<boolean>, question: string): Promise<boolean> {
      let isSettled = false;
      await run(async (_signal, alive) => {
        const { open } = getState();
        if (!open || !(await reload()) || !alive()) return;
        if (!(await businessDialog.confirm(question)) || !alive()) return;
        end(open);
        change({ error: '', notice: '已核对，可以开始新的操作' });
        isSettled = true;
      });
      return isSettled;
    },
    /** Says what is wrong with what the user wants, before anything is sent; without a text, takes back what was said. */
    object: (error: string) => change({ error, notice: '' }),
  };
}

/** The browser tells only the other windows. In this one the page may have been left and opened again. */
export const tellThisWindow = ({ key }: StoredRecord<unknown>) => window.dispatchEvent(new StorageEvent('storage', { key }));

export function useHealthSlot(slot: HealthSupportSlot) {
  const [writes] = useState(() => createHealthSlot(slot));
  useHealthOwner(writes.object);
  return { ...writes, ...useController(writes) };
}
