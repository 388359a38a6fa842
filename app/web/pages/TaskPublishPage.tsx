import { PageShell } from '#web/layouts/PageShell.tsx';
import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function TaskPublishPage(_: { view: 'choice' | 'regular' | 'chat' | 'materials' | 'plan' | 'node' | 'review' | 'edit' }) {
  return (
    <PageShell page="tasks" title="发布任务">
      <PagePlaceholder />
    </PageShell>
  );
}
