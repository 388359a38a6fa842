import type { TaskDetailNode, TaskTerms } from '#web/features/task-lifecycle/taskRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

interface TaskTermsPanelProps {
  readonly taskId: BusinessId;
  readonly terms: TaskTerms;
  readonly nodes: readonly TaskDetailNode[];
  readonly onChanged: () => Promise<void>;
}

/** Not built yet: shows the agreed times and revisions, and lets both sides settle what is late. */
export const TaskTermsPanel = (_props: TaskTermsPanelProps) => null;
