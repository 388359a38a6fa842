import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function CapabilityAppointmentCreatePage() {
  return <PagePlaceholder />;
}
