import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function TaskDisputeDetailPage() {
  return <PagePlaceholder />;
}
