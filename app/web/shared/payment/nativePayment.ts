import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { toastIfLeft } from '#web/shared/commands/toastIfLeft.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { captureSession } from '#web/shared/session/sessionStore.ts';

export const paymentPollMs = 3_000;

export interface PaymentState<Outcome> {
  /** What WeChat scans; empty while there is none. */
  readonly code: string;
  readonly isAsking: boolean;
  /** Why there is no new code. */
  readonly error: string;
  /** How the order has ended. It stays so. */
  readonly outcome?: Outcome | undefined;
}

interface PaymentParts<Outcome> {
  /** Has a code made. Gives its text, or how the order has ended already. */
  readonly requestCode: () => Promise<{ readonly code: string } | { readonly outcome: Outcome }>;
  /** How the order has ended, by the service's own records; nothing while it waits for its payment. */
  readonly readOutcome: () => Promise<Outcome | undefined>;
  /** Whether the last code stays on screen when no new one could be had. It may still be paid. */
  readonly keepsCode?: boolean;
  readonly texts: Readonly<Record<'failed' | 'withoutCode', string>>;
}

/**
 * The payment of one order by a QR code. Each order has its own, so that what is answered late about an earlier one is never taken for
 * this one. While somebody looks at it, the order is read again and again until it has ended: also without a code on screen, since it may
 * be paid by one that was scanned before.
 */
export function createNativePayment<Outcome extends string>(parts: PaymentParts<Outcome>) {
  const isCurrent = captureSession();
  const { getState, subscribe, hasSubscribers, set, run } = createControllerFrame<PaymentState<Outcome>>({
    initial: { code: '', isAsking: false, error: '' },
    isCurrent,
    watch: () => pollWhileVisible({ everyMs: paymentPollMs, tick: check, mayRun: isOpen }),
  });

  function isOpen(): boolean {
    return getState().outcome === undefined;
  }

  const settle = (outcome: Outcome) => set({ outcome: getState().outcome ?? outcome });

  async function check() {
    const outcome = await parts.readOutcome();
    if (outcome && isCurrent()) settle(outcome);
  }

  const requestCode = () =>
    run(async (_signal, alive) => {
      const tell = toastIfLeft({ hasSubscribers });
      set({ isAsking: true, error: '' });
      try {
        const answer = await parts.requestCode();
        if (!alive()) return;
        if ('outcome' in answer) settle(answer.outcome);
        else if (answer.code) set({ code: answer.code });
        else fail(parts.texts.withoutCode);
      } catch (failure) {
        if (alive()) fail(failureText(failure, parts.texts.failed));
      } finally {
        set({ isAsking: false });
        if (alive()) tell(getState().error, true);
      }
    });

  const fail = (error: string) => set({ error, code: parts.keepsCode ? getState().code : '' });

  return { getState, subscribe, requestCode, settle };
}
