export { ApprovedTaskEditDialog } from '#web/features/task-lifecycle/publisher/ApprovedTaskEditDialog.tsx';
export { TaskMaterials } from '#web/features/task-publish/form/TaskMaterials.tsx';
export { NodeForm } from '#web/features/task-publish/plan/NodeForm.tsx';
export { PlanStep } from '#web/features/task-publish/plan/PlanStep.tsx';
export { TaskReviewHistory } from '#web/features/task-publish/submit/TaskReviewHistory.tsx';
