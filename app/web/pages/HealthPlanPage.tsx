import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function HealthPlanPage() {
  return <PagePlaceholder />;
}
