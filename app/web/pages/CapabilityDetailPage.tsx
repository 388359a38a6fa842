import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function CapabilityDetailPage() {
  return <PagePlaceholder />;
}
