import { useEffect, useEffectEvent, useState } from 'react';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { paymentPollMs } from '#web/shared/payment/nativePayment.ts';
import type { EscrowController } from './escrowController.ts';

interface PayDialogCycle {
  readonly controller: EscrowController['payment'];
  /** Whether the order needs no more reading. */
  readonly isSettled: boolean;
  /** When the code is withdrawn; 0 while there is none. */
  readonly expiresAt: number;
}

/** What goes on while a payment dialog is open: it gets its code, reads the order again and again, and counts the seconds, which it gives. */
export function usePayDialogCycle({ controller, isSettled, expiresAt }: PayDialogCycle): number {
  const [now, setNow] = useState(Date.now);
  const mayRun = useEffectEvent(() => !isSettled);

  useEffect(() => {
    let running: Promise<unknown> = controller.requestQr();
    const read = () => {
      running = Promise.allSettled([running, controller.refresh()]);
      return running;
    };
    const stopPolling = pollWhileVisible({ everyMs: paymentPollMs, tick: read, mayRun });
    const showTime = () => {
      setNow(Date.now());
      controller.tick();
    };
    showTime();
    const clock = setInterval(showTime, 1_000);
    return () => {
      stopPolling();
      clearInterval(clock);
      controller.hideQr();
      // Whoever pays and closes the dialog at once would otherwise still find the order unpaid.
      void Promise.allSettled([running]).then(controller.refresh);
    };
  }, [controller]);

  return Math.max(0, Math.ceil((expiresAt - now) / 1_000));
}
