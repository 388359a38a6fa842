import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function HealthReportPage() {
  return <PagePlaceholder />;
}
