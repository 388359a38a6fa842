import { PageShell } from '#web/layouts/PageShell.tsx';
import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function IntegrationPages() {
  return (
    <PageShell page="agents" title="智能体连接">
      <PagePlaceholder />
    </PageShell>
  );
}
