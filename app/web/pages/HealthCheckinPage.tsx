import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function HealthCheckinPage() {
  return <PagePlaceholder />;
}
