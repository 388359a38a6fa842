import { useParams } from 'react-router';
import { FinalConfirmation } from '#web/features/task-lifecycle/settlement/FinalConfirmation.tsx';

export default function TaskFinalConfirmationPage() {
  const { taskId = '' } = useParams();
  return <FinalConfirmation taskId={taskId} />;
}
