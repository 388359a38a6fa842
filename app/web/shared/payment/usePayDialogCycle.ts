import { useEffect, useEffectEvent, useState } from 'react';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { paymentPollMs } from './nativePayment.ts';

/** Runs one operation at a time, and refuses another one meanwhile. */
interface PayDesk {
  readonly requestQr: () => Promise<unknown>;
  readonly refresh: () => Promise<unknown>;
  /** Withdraws the code when its time is over. */
  readonly tick: () => void;
  /** Withdraws the code and ends, without a word, what runs. */
  readonly hideQr: () => void;
}

interface PayDialogCycle {
  readonly desk: PayDesk | undefined;
  readonly isOpen: boolean;
  /** Whether the order needs no more reading. */
  readonly isSettled: boolean;
  /** When the code is withdrawn; 0 while there is none. */
  readonly expiresAt: number;
}

/** What goes on while a payment dialog is open: it gets its code, reads the order again and again, and counts the seconds, which it gives. */
export function usePayDialogCycle({ desk, isOpen, isSettled, expiresAt }: PayDialogCycle): number {
  const [now, setNow] = useState(Date.now);
  const mayRun = useEffectEvent(() => !isSettled);

  useEffect(() => {
    if (!desk || !isOpen) return;
    let running: Promise<unknown> = desk.requestQr();
    const read = () => {
      running = Promise.allSettled([running, desk.refresh()]);
      return running;
    };
    const stopPolling = pollWhileVisible({ everyMs: paymentPollMs, tick: read, mayRun });
    const showTime = () => {
      setNow(Date.now());
      desk.tick();
    };
    showTime();
    const clock = setInterval(showTime, 1_000);
    return () => {
      stopPolling();
      clearInterval(clock);
      desk.hideQr();
      // Whoever pays and closes the dialog at once would otherwise still find the order unpaid.
      void Promise.allSettled([running]).then(desk.refresh);
    };
  }, [desk, isOpen]);

  return Math.max(0, Math.ceil((expiresAt - now) / 1_000));
}
