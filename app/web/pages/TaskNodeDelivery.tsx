import { useParams } from 'react-router';
import { NodeDeliveryDesk } from '#web/features/task-lifecycle/delivery/NodeDeliveryDesk.tsx';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';

export default function TaskNodeDelivery() {
  const { taskId = '', nodeId = '' } = useParams();
  return (
    <PageShell page="tasks" title="正式节点交付">
      <RoutePort>
        <NodeDeliveryDesk taskId={taskId} nodeId={nodeId} />
      </RoutePort>
    </PageShell>
  );
}
