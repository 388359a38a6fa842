import { PageShell } from '#web/layouts/PageShell.tsx';
import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function TaskCommunicationPage() {
  return (
    <PageShell page="tasks" title="添加好友">
      <PagePlaceholder />
    </PageShell>
  );
}
