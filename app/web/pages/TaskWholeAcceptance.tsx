import { PageShell } from '#web/layouts/PageShell.tsx';
import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function TaskWholeAcceptance() {
  return (
    <PageShell page="tasks" title="整单验收">
      <PagePlaceholder />
    </PageShell>
  );
}
