import { PageShell } from '#web/layouts/PageShell.tsx';
import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function TaskNodeDelivery() {
  return (
    <PageShell page="tasks" title="正式节点交付">
      <PagePlaceholder />
    </PageShell>
  );
}
