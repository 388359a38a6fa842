import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function HealthContactAlertPage() {
  return <PagePlaceholder />;
}
