import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function HealthWatchPage() {
  return <PagePlaceholder />;
}
