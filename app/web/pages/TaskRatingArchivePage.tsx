import { useParams } from 'react-router';
import { RatingArchive } from '#web/features/task-lifecycle/rating/RatingArchive.tsx';

export default function TaskRatingArchivePage() {
  const { taskId = '' } = useParams();
  return <RatingArchive taskId={taskId} />;
}
