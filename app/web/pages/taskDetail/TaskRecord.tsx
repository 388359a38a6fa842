import type { ReactNode } from 'react';
import { TaskGroupEntry } from '#web/features/messaging/TaskGroupEntry.tsx';
import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { taskStatusLabel } from '#web/shared/format/statusLabels.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { RecordPage, type RecordStep } from '#web/shared/ui/RecordPage.tsx';
import { TopbarPageActions } from '#web/shared/ui/TopbarPageActions.tsx';

export interface TaskHead {
  readonly eyebrow: string;
  readonly state: string;
  readonly next?: RecordStep | undefined;
}

interface TaskRecordProps {
  readonly taskId: BusinessId;
  readonly detail: TaskDetail;
  readonly head: TaskHead;
  readonly children: ReactNode;
}

/** What a task is about, how it stands, what it pays and what comes next, above all that can be done with it. */
export function TaskRecord({ taskId, detail, head: { eyebrow, state, next }, children }: TaskRecordProps) {
  const translate = useTranslate();
  const summary = detail.summary || detail.taskGoal || detail.description;
  const title = detail.title || `任务 #${taskId}`;
  return (
    <RecordPage
      eyebrow={translate(eyebrow)}
      title={title}
      text={summary === title ? '' : summary}
      figures={[
        { label: '任务状态', value: translate(taskStatusLabel(state)) },
        {
          label: '任务报酬',
          value: detail.taskMode === 'private_project' ? translate('不涉及资金') : moneyText(detail.rewardAmount || detail.budgetAmount),
        },
      ]}
      next={next}
      proof={[
        { label: '任务 ID', value: detail.taskId || taskId },
        ...detail.decomposeDraftNodes.map(({ title: label, appNodeId }) => ({ label: `节点 ID · ${label}`, value: appNodeId })),
      ]}
      track="pages/TaskDetailPage"
    >
      <TopbarPageActions>
        {/* Whoever takes the task, or a part of it, joins the group. */}
        <TaskGroupEntry key={`${state} ${detail.claimRelease.scope}`} taskId={taskId} />
      </TopbarPageActions>
      {children}
    </RecordPage>
  );
}
