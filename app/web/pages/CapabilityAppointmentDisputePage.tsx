import { useParams } from 'react-router';
import { AppointmentDisputeForm } from '#web/features/capability-appointment/dispute/AppointmentDisputeForm.tsx';

export default function CapabilityAppointmentDisputePage() {
  const { appointmentId = '' } = useParams();
  return <AppointmentDisputeForm appointmentId={appointmentId} />;
}
