import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function CapabilityAppointmentRefundPage() {
  return <PagePlaceholder />;
}
