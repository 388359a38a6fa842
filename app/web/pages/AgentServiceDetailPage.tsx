import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function AgentServiceDetailPage() {
  return <PagePlaceholder />;
}
