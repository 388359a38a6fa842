import { useParams } from 'react-router';
import { WholeAcceptanceDesk } from '#web/features/task-lifecycle/acceptance/WholeAcceptanceDesk.tsx';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';

export default function TaskWholeAcceptance() {
  const { taskId = '' } = useParams();
  return (
    <PageShell page="tasks" title="整单验收">
      <RoutePort>
        <WholeAcceptanceDesk taskId={taskId} />
      </RoutePort>
    </PageShell>
  );
}
