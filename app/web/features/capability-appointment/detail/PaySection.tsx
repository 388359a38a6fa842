import type { Appointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { CapabilityNativePayPanel } from '#web/features/capability-appointment/payment/CapabilityNativePay.tsx';
import { useCapabilityNativePay } from '#web/features/capability-appointment/payment/useCapabilityNativePay.ts';
import { moneyText } from '#web/shared/format/text.ts';

interface AppointmentPaySectionProps {
  readonly appointment: Appointment;
  /** The appointment was paid, or has ended without a payment. */
  readonly onSettled: () => void;
}

/** Where the requester pays an appointment that waits for its payment. */
export function AppointmentPaySection({ appointment, onSettled }: AppointmentPaySectionProps) {
  const { id, paymentOrderId, amount } = appointment;
  const payment = useCapabilityNativePay({ orderId: paymentOrderId, appointmentId: id, onPaid: onSettled, onClosed: onSettled });
  return (
    <section className="tv-panel">
      <h3>{payment.paid ? '支付已到账，正在回读预约状态' : '用微信扫码完成支付'}</h3>
      {paymentOrderId ? (
        <CapabilityNativePayPanel payment={payment} price={moneyText(amount)} />
      ) : (
        <p>服务端没有返回本单的支付单号，暂时无法生成支付二维码，请刷新服务端状态后重试。</p>
      )}
    </section>
  );
}
