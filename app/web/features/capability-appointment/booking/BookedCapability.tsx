import { capabilityPath } from '#web/features/capability-appointment/appointmentLinks.ts';
import { useCapabilityNativePay } from '#web/features/capability-appointment/payment/useCapabilityNativePay.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { RecordPage } from '#web/shared/ui/RecordPage.tsx';
import { BookedPanels } from './BookedPanels.tsx';
import { standingOf, usePaidAppointment } from './bookedStanding.ts';
import { type BookedAppointment, type BookingController, isAgreed } from './bookingController.ts';

interface BookedCapabilityProps {
  readonly controller: BookingController;
  readonly booked: BookedAppointment;
  readonly capabilityId: BusinessId;
}

/** The appointment that was made, from its payment on. */
export function BookedCapability({ controller, booked, capabilityId }: BookedCapabilityProps) {
  const translate = useTranslate();
  const { appointmentId, orderId, amount, agreedPrice, requestId } = booked;
  const payment = useCapabilityNativePay(isAgreed(booked) ? booked : { orderId: '', appointmentId: '' });
  const name = booked.capabilityName || translate('能力服务');
  const price = moneyText(amount || agreedPrice);
  const standing = standingOf(payment, usePaidAppointment(appointmentId, payment.paid));
  return (
    <div className="tv-stack">
      <PageBack to={capabilityPath(capabilityId)} label="返回能力详情" />
      <RecordPage
        eyebrow={translate('能力服务预约')}
        title={name}
        figures={[
          { label: '当前步骤', value: translate(standing.step) },
          { label: '预约金额', value: price },
        ]}
        next={undefined}
        proof={[
          { label: '预约单号', value: appointmentId && `AP-${appointmentId}` },
          { label: '支付订单', value: orderId && `PAY-${orderId}` },
          { label: '请求键', value: requestId },
        ]}
        track="pages/CapabilityAppointmentCreatePage"
      >
        <BookedPanels controller={controller} booked={booked} payment={payment} standing={standing} price={price} name={name} />
      </RecordPage>
    </div>
  );
}
