import { useParams } from 'react-router';
import { AppointmentDetail } from '#web/features/capability-appointment/detail/AppointmentDetail.tsx';
import { imApi } from '#web/features/messaging/imApi.ts';

export default function CapabilityAppointmentDetailPage() {
  const { appointmentId = '' } = useParams();
  return <AppointmentDetail appointmentId={appointmentId} readFriends={imApi.getFriends} />;
}
