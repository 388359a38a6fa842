import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function HealthAssessmentPage() {
  return <PagePlaceholder />;
}
