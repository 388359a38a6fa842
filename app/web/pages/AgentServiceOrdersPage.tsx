import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function AgentServiceOrdersPage(_: { mode?: 'create' | 'detail' }) {
  return <PagePlaceholder />;
}
