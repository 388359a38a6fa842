import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function CapabilityAppointmentsPage() {
  return <PagePlaceholder />;
}
