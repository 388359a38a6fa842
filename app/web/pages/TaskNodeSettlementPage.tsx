import { useParams } from 'react-router';
import { NodeSettlement } from '#web/features/task-lifecycle/settlement/NodeSettlement.tsx';

export default function TaskNodeSettlementPage() {
  const { taskId = '', nodeId = '' } = useParams();
  return <NodeSettlement taskId={taskId} nodeId={nodeId} />;
}
