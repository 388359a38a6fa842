import type { TaskDetailNode } from '#web/features/task-lifecycle/taskRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

interface NodeWithdrawalListProps {
  readonly taskId: BusinessId;
  readonly nodes: readonly TaskDetailNode[];
}

/** Not built yet: lists the nodes that the publisher took back, and their refunds. */
export const NodeWithdrawalList = (_props: NodeWithdrawalListProps) => null;
