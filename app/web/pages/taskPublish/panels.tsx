import type { BusinessId } from '#web/shared/api/businessId.ts';

export { TaskMaterials } from '#web/features/task-publish/form/TaskMaterials.tsx';
export { NodeForm } from '#web/features/task-publish/plan/NodeForm.tsx';
export { PlanStep } from '#web/features/task-publish/plan/PlanStep.tsx';

/** Where the parts of the page are mounted that are still being built. Each of these lines gives way to an import. */

export const TaskReviewHistory = (_: { readonly taskId: BusinessId; readonly onWithdrawn: () => void }) => (
  <p className="tv-empty">TaskReviewHistory</p>
);
export const ApprovedTaskEditDialog = (_: { readonly taskId: string }) => <p className="tv-empty">ApprovedTaskEditDialog</p>;
