import { AppointmentLists } from '#web/features/capability-appointment/list/AppointmentLists.tsx';

export default function CapabilityAppointmentsPage() {
  return <AppointmentLists />;
}
