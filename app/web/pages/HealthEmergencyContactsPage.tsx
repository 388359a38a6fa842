import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function HealthEmergencyContactsPage() {
  return <PagePlaceholder />;
}
