import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function CapabilityAppointmentDetailPage() {
  return <PagePlaceholder />;
}
