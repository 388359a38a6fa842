import { standingText } from '#web/features/capability-appointment/appointmentProgress.ts';
import type { Appointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { appointmentStateOf } from '#web/features/capability-appointment/appointmentStates.ts';
import { capabilityAppointmentApi } from '#web/features/capability-appointment/capabilityAppointmentApi.ts';
import {
  type CapabilityNativePayState,
  capabilityPayClosedMessages,
  outcomeOfPayment,
} from '#web/features/capability-appointment/payment/useCapabilityNativePay.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';

/** What has become of an appointment since it was paid. Each answer of its provider brings a notice, so nothing is read by the clock. */
export function usePaidAppointment(appointmentId: BusinessId, isPaid: boolean): Appointment | undefined {
  const { data, isReading, refresh } = useLatestRead(
    async (signal) => (isPaid ? await capabilityAppointmentApi.getDetail(appointmentId, signal) : undefined),
    [appointmentId, isPaid],
    { fallback: '', keepOld: true },
  );
  useAutoRefresh(refresh, () => !isReading, toldByNotices, 0);
  return data;
}

/** How it stands, in words: `appointment` is there once it was read after the payment. */
export function standingOf({ paid, closedState }: Pick<CapabilityNativePayState, 'paid' | 'closedState'>, appointment?: Appointment) {
  const outcome = appointment && outcomeOfPayment(appointment);
  const ending = outcome === 'paid' ? '' : (outcome ?? closedState);
  if (ending) {
    return {
      step: '预约已作废',
      title: '这单已经作废',
      text: `${capabilityPayClosedMessages[ending]}可以回到能力详情重新发起预约。`,
    };
  }
  if (!paid) {
    return {
      step: '等待微信支付',
      title: '用微信扫码完成支付',
      text: 'Telvaro 不伪造支付，也不会把“创建订单”当成“已付款”。扫码付款后本页会自动刷新状态；离开本页后，也可以在预约详情里继续扫码支付。',
    };
  }
  if (!appointment || isUnanswered(appointment)) {
    return {
      step: '等待服务者接单',
      title: '支付已到账',
      text: '服务端已确认收款，本单进入「待服务者确认」。服务者接单后会自动建预约群，你可以在群里沟通服务细节。',
    };
  }
  const step = standingText(appointment);
  return { step, title: '支付已到账', text: `本单现在是「${step}」，后续进展、交付和沟通都在预约详情里。` };
}

function isUnanswered({ state }: Appointment): boolean {
  const phase = appointmentStateOf(state)?.phase;
  // The record may still lag behind its payment.
  return phase === 'unanswered' || phase === 'unpaid';
}
