import type { ReactNode } from 'react';
import type { DraftSession } from '#web/features/task-publish/entry/draftSession.ts';
import type { PublishStepProps } from '#web/features/task-publish/entry/publishPage.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

export { TaskMaterials } from '#web/features/task-publish/form/TaskMaterials.tsx';
export { NodeForm } from '#web/features/task-publish/plan/NodeForm.tsx';
export { PlanStep } from '#web/features/task-publish/plan/PlanStep.tsx';

/** Where the parts of the page are mounted that are still being built. Each of these lines gives way to an import. */

interface AccountStepProps extends PublishStepProps {
  readonly session: DraftSession;
}

export const TaskPublishChat = ({ tabs, notes }: AccountStepProps & { readonly tabs: ReactNode; readonly notes: ReactNode }) => (
  <div className="message-workspace is-mobile-chat">
    <section className="tv-chat">
      <header className="tv-chat-head">{tabs}</header>
      {notes}
    </section>
  </div>
);
export const TaskReviewHistory = (_: { readonly taskId: BusinessId; readonly onWithdrawn: () => void }) => (
  <p className="tv-empty">TaskReviewHistory</p>
);
export const ApprovedTaskEditDialog = (_: { readonly taskId: string }) => <p className="tv-empty">ApprovedTaskEditDialog</p>;
