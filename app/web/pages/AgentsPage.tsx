import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function AgentsPage() {
  return <PagePlaceholder />;
}
