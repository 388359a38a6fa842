import type { OwnerDraftStage } from '#web/features/task-lifecycle/taskStates.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

interface OwnerDraftPanelProps {
  readonly taskId: BusinessId;
  readonly stage: OwnerDraftStage;
  readonly internalProject: boolean;
  readonly rejectReason?: string;
}

/** Not built yet: says how a task that is not published stands, and leads back to its publishing. */
export const OwnerDraftPanel = (_props: OwnerDraftPanelProps) => null;
