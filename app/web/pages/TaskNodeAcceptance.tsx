import { PageShell } from '#web/layouts/PageShell.tsx';
import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function TaskNodeAcceptance() {
  return (
    <PageShell page="tasks" title="节点交付验收">
      <PagePlaceholder />
    </PageShell>
  );
}
