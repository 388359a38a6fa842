import { PageShell } from '#web/layouts/PageShell.tsx';
import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function TaskWholeDelivery() {
  return (
    <PageShell page="tasks" title="整单交付">
      <PagePlaceholder />
    </PageShell>
  );
}
