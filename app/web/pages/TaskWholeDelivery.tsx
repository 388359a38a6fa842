import { useParams } from 'react-router';
import { WholeDeliveryDesk } from '#web/features/task-lifecycle/delivery/WholeDeliveryDesk.tsx';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';

export default function TaskWholeDelivery() {
  const { taskId = '' } = useParams();
  return (
    <PageShell page="tasks" title="整单正式交付">
      <RoutePort>
        <WholeDeliveryDesk taskId={taskId} />
      </RoutePort>
    </PageShell>
  );
}
