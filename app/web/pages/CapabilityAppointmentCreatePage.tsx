import { useParams, useSearchParams } from 'react-router';
import { CapabilityBooking } from '#web/features/capability-appointment/booking/CapabilityBooking.tsx';

export default function CapabilityAppointmentCreatePage() {
  const { capabilityId = '' } = useParams();
  const [query] = useSearchParams();
  return <CapabilityBooking capabilityId={capabilityId} packageId={query.get('servicePackageId') ?? ''} />;
}
