import { useParams } from 'react-router';
import { DisputeForm } from '#web/features/task-lifecycle/dispute/DisputeForm.tsx';

export default function TaskDisputePage() {
  const { taskId = '', nodeId = '' } = useParams();
  return <DisputeForm taskId={taskId} nodeId={nodeId} />;
}
