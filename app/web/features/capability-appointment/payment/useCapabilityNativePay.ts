import { useCallback, useEffect, useEffectEvent, useMemo, useState } from 'react';
import type { Appointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { appointmentStateOf, type VoidState } from '#web/features/capability-appointment/appointmentStates.ts';
import { capabilityAppointmentApi } from '#web/features/capability-appointment/capabilityAppointmentApi.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { runOperation } from '#web/shared/commands/runOperation.ts';
import { nativePayCodeUrl } from '#web/shared/payment/nativePayCode.ts';
import { createNativePayment } from '#web/shared/payment/nativePayment.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';

export type CapabilityNativePayState = ReturnType<typeof useCapabilityNativePay>;

/** How an appointment can end while it waits for its payment, and what is said of it. */
export const capabilityPayClosedMessages: Readonly<Record<VoidState, string>> = {
  cancelled: '这单预约已被取消，二维码已失效。',
  refund_pending: '这单预约正在退款，无需继续支付。',
  refunded: '这单预约已退款，无需继续支付。',
};

interface CapabilityNativePay {
  /** Both are empty until the appointment has been made. */
  readonly orderId: BusinessId | '';
  readonly appointmentId: BusinessId | '';
  readonly onPaid?: () => void;
  readonly onClosed?: (state: VoidState) => void;
}

/** Lets the requester of an appointment pay its order by scanning a code. It counts as paid only when the service says so. */
export function useCapabilityNativePay({ orderId, appointmentId, onPaid, onClosed }: CapabilityNativePay) {
  const payment = useMemo(() => createAppointmentPayment(orderId, appointmentId), [orderId, appointmentId]);
  const { code, error, isAsking, outcome } = useController(payment);
  const { data: readiness, refresh } = useLatestRead(
    async (signal) => (orderId ? await capabilityAppointmentApi.getPaymentReadiness(signal) : undefined),
    [orderId],
    { fallback: '', keepOld: true },
  );
  const [mockBusy, setMockBusy] = useState(false);
  const [mockError, setMockError] = useState('');

  const requestPayCode = useCallback(async () => {
    if (!orderId) return;
    await payment.requestCode();
    // It names the merchant settings that are missing.
    if (payment.getState().error) refresh();
  }, [orderId, payment, refresh]);
  useEffect(() => void requestPayCode(), [requestPayCode]);

  const tellEnd = useEffectEvent((end: 'paid' | VoidState) => (end === 'paid' ? onPaid?.() : onClosed?.(end)));
  useEffect(() => {
    if (outcome) tellEnd(outcome);
  }, [outcome]);

  async function runMockPaid() {
    if (!orderId || mockBusy) return;
    const pay = async () => {
      await capabilityAppointmentApi.mockPaid(orderId, newRequestId());
      payment.settle('paid');
    };
    await runOperation(pay, { setRunning: setMockBusy, setError: setMockError, fallback: '模拟支付失败' });
  }

  const missing = readiness?.missingItems ?? [];
  return {
    orderId,
    payCodeUrl: code,
    payError: error,
    // Also before the first request leaves, or the panel would show for a moment that there is no code.
    payLoading: isAsking || (orderId !== '' && !code && !error),
    readiness,
    missingConfigHint: missing.some((item) => error.includes(item)) ? '' : missing.join('、'),
    paid: outcome === 'paid',
    closedState: outcome && outcome !== 'paid' ? outcome : '',
    mockBusy,
    mockError,
    requestPayCode,
    runMockPaid,
  } as const;
}

function createAppointmentPayment(orderId: BusinessId | '', appointmentId: BusinessId | '') {
  const readOutcome = async () => (appointmentId ? outcomeOfPayment(await capabilityAppointmentApi.getDetail(appointmentId)) : undefined);
  return createNativePayment<'paid' | VoidState>({
    async requestCode() {
      try {
        return { code: nativePayCodeUrl(await capabilityAppointmentApi.getPayParams(orderId)) };
      } catch (failure) {
        // An order that has been paid or closed has no code any more.
        const outcome = await readOutcome().catch(() => undefined);
        if (outcome) return { outcome };
        throw failure;
      }
    },
    readOutcome,
    texts: { failed: '拉起微信扫码支付失败', withoutCode: '微信未返回可扫码的 code_url，请稍后重试。' },
  });
}

/** How the payment of an appointment has ended; nothing while it is awaited. */
export function outcomeOfPayment({ isPaid, state }: Appointment): 'paid' | VoidState | undefined {
  if (isPaid || appointmentStateOf(state)?.payment === 'paid') return 'paid';
  return isClosed(state) ? state : undefined;
}

const isClosed = (state: string): state is VoidState => Object.hasOwn(capabilityPayClosedMessages, state);
