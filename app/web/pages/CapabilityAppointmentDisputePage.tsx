import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function CapabilityAppointmentDisputePage() {
  return <PagePlaceholder />;
}
