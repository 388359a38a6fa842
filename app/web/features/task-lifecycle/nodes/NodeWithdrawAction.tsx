import type { TaskDetailNode } from '#web/features/task-lifecycle/taskRecords.ts';

interface NodeWithdrawActionProps {
  readonly node: TaskDetailNode;
  /** `taskClosed` is `cancelled` when the last node took the task with it. */
  readonly onChanged: (receipt?: { readonly taskClosed?: string }) => void;
}

/** Not built yet: lets the publisher take back a node that nobody has claimed. */
export const NodeWithdrawAction = (_props: NodeWithdrawActionProps) => null;
