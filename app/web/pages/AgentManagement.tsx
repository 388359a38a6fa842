import { PageShell } from '#web/layouts/PageShell.tsx';
import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function AgentManagement(_: { mode: 'listing' }) {
  return (
    <PageShell page="agents" title="上架智能体服务">
      <PagePlaceholder />
    </PageShell>
  );
}
