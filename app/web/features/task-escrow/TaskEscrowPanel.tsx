import type { ReactNode } from 'react';
import type { BusinessId } from '#web/shared/api/businessId.ts';

interface TaskEscrowPanelProps {
  readonly taskId: BusinessId;
  readonly heading: ReactNode;
  readonly onPaid: () => void;
  /** The first payment of a task, or one for nodes that were added later. */
  readonly kind?: 'first' | 'supplement';
  /** An order that is left over can only be cancelled. */
  readonly cancelOnly?: boolean;
}

/** Not built yet: lets the publisher pay the reward of a task into escrow. */
export const TaskEscrowPanel = (_props: TaskEscrowPanelProps) => null;
