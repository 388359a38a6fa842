import { useParams } from 'react-router';
import { NodeAcceptanceDesk } from '#web/features/task-lifecycle/acceptance/NodeAcceptanceDesk.tsx';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';

export default function TaskNodeAcceptance() {
  const { taskId = '', nodeId = '' } = useParams();
  return (
    <PageShell page="tasks" title="节点交付验收">
      <RoutePort>
        <NodeAcceptanceDesk taskId={taskId} nodeId={nodeId} />
      </RoutePort>
    </PageShell>
  );
}
