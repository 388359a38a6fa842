import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function HealthDevicesPage() {
  return <PagePlaceholder />;
}
