import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

interface TaskPrepayCancelPanelProps {
  readonly taskId: BusinessId;
  /** The owner's view; without it the panel reads it itself. */
  readonly ownerDetail?: TaskDetail;
  readonly onChanged?: () => void;
}

/** Not built yet: lets its publisher cancel a task that does not run yet. */
export const TaskPrepayCancelPanel = (_props: TaskPrepayCancelPanelProps) => null;
