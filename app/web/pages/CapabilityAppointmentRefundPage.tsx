import { useParams } from 'react-router';
import { RefundTracking } from '#web/features/capability-appointment/refund/RefundTracking.tsx';

export default function CapabilityAppointmentRefundPage() {
  const { appointmentId = '' } = useParams();
  return <RefundTracking appointmentId={appointmentId} />;
}
