import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

interface PublishGenerationStatusProps {
  readonly taskId: BusinessId;
  readonly initial: TaskDetail['publishGeneration'];
  readonly onCompleted: () => void;
}

/** Not built yet: shows how far the background work on a task's plan and nodes has come. */
export const PublishGenerationStatus = (_props: PublishGenerationStatusProps) => null;
