import type { Appointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { CapabilityNativePayPanel } from '#web/features/capability-appointment/payment/CapabilityNativePay.tsx';
import { useCapabilityNativePay } from '#web/features/capability-appointment/payment/useCapabilityNativePay.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { PanelHead } from '#web/shared/ui/PanelHead.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { panelId, track } from './workbenchParts.tsx';

interface AppointmentPaySectionProps {
  readonly appointment: Appointment;
  readonly isReading: boolean;
  /** Also when the appointment was paid, or has ended without a payment. */
  readonly onRefresh: () => void;
}

/** Where the requester pays an appointment that waits for its payment. */
export function AppointmentPaySection({ appointment, isReading, onRefresh }: AppointmentPaySectionProps) {
  const { paymentOrderId, amount } = appointment;
  const payment = useCapabilityNativePay({
    orderId: paymentOrderId,
    appointmentId: appointment.id,
    onPaid: onRefresh,
    onClosed: onRefresh,
  });
  return (
    <section id={panelId('pay')} className="tv-panels">
      <div className="tv-panel">
        <PanelHead
          eyebrow="当前责任：需求方"
          title={payment.paid ? '支付已到账，正在回读预约状态' : '用微信扫码完成支付'}
          aside={`待付 ${moneyText(amount)}`}
        />
        <p className="tv-hint">
          {paymentOrderId
            ? `支付单 PAY-${paymentOrderId}。Dodozu Web 不伪造支付，也不会把“创建订单”当成“已付款”：扫码付款后本页会自动刷新状态，服务端确认到账后预约进入「待服务者确认」。`
            : '服务端没有返回本单的支付单号，暂时无法生成支付二维码，请刷新服务端状态后重试。'}
        </p>
        {paymentOrderId && <CapabilityNativePayPanel payment={payment} />}
        <div className="tv-formfoot">
          <p className="tv-hint">已经在其他设备付过款？刷新后以服务端回读的支付状态为准。</p>
          <RefreshButton label="我已支付，刷新" look="" isReading={isReading} track={`${track}.refreshPayment`} onPress={onRefresh} />
        </div>
      </div>
    </section>
  );
}
