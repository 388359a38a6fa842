import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { TaskEscrowPanel } from '#web/features/task-escrow/TaskEscrowPanel.tsx';
import { TaskDetailState } from '#web/features/task-lifecycle/closureWidgets.tsx';
import { TaskNodeBoard } from '#web/features/task-lifecycle/nodes/TaskNodeBoard.tsx';
import { payPendingGates, TaskGates } from '#web/features/task-lifecycle/overview/TaskGates.tsx';
import type { TaskPageController } from '#web/features/task-lifecycle/overview/taskPageController.ts';
import { TaskPrepayCancelPanel } from '#web/features/task-lifecycle/publisher/TaskPrepayCancelPanel.tsx';
import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { ownerDraftStage } from '#web/features/task-lifecycle/taskRules.ts';
import { OwnerDraftPanel } from '#web/features/task-publish/submit/OwnerDraftPanel.tsx';
import { TaskReviewHistory } from '#web/features/task-publish/submit/TaskReviewHistory.tsx';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { NotThere } from '#web/shared/ui/NotThere.tsx';
import { TaskDetailFrame } from './TaskDetailFrame.tsx';

interface OwnerViewProps {
  readonly taskId: BusinessId;
  readonly detail: TaskDetail;
  readonly task: TaskPageController;
  readonly feedback: ReactNode;
}

/** Reviewed, and open to takers as soon as its reward is in escrow. */
export const PayPendingView = ({ taskId, detail, task, feedback }: OwnerViewProps) => (
  <TaskDetailFrame
    detail={detail}
    head={{ eyebrow: '待托管上架', state: detail.workflowState, next: { title: '请托管报酬', text: paymentText(detail) } }}
    refresh={{ track: 'pages/TaskDetailPage.load', onPress: task.load }}
    nodes={<TaskNodeBoard task={detail} />}
    feedback={feedback}
  >
    <div className="tv-panels">
      <TaskGates title="上架门禁" gates={payPendingGates} />
      <TaskEscrowPanel taskId={taskId} onPaid={task.load} onFilled={task.refresh} />
      <TaskPrepayCancelPanel taskId={taskId} ownerDetail={detail} onChanged={task.refresh} />
    </div>
  </TaskDetailFrame>
);

function paymentText({ pendingPaymentCloseHours: hours = 0 }: TaskDetail): string {
  const limit = hours > 0 ? `超过 ${hours} 小时未付款，系统会先提醒再自动关闭任务。` : '';
  return `付款后任务上架，开放领取。${limit}`;
}

/** Not sent off yet, under review, or rejected. */
export function OwnerDraftView({ taskId, detail, task, feedback }: OwnerViewProps) {
  const isPrivate = detail.taskMode === 'private_project';
  const stage = ownerDraftStage(detail.workflowState, detail.publishReviewStatus);
  return (
    <TaskDetailFrame
      detail={detail}
      head={{ eyebrow: isPrivate ? '内部项目' : '我发布的任务', state: detail.workflowState }}
      nodes={<TaskNodeBoard task={detail} />}
      // What was generated for a review that is over says nothing of how the task stands.
      generation={stage === 'reviewing' ? detail.publishGeneration : undefined}
      onGenerationCompleted={task.refresh}
      feedback={feedback}
    >
      <div className="tv-panels">
        <OwnerDraftPanel
          taskId={taskId}
          stage={stage}
          internalProject={isPrivate}
          isPaid={detail.paymentStatus === 1}
          rejectReason={detail.rejectReason}
        />
        {!isPrivate && <TaskPrepayCancelPanel taskId={taskId} ownerDetail={detail} onChanged={task.refresh} />}
      </div>
      {/* Whoever waits for the review may want to take the task back from it. The list may hear of the decision before the page does. */}
      {stage === 'reviewing' && <TaskReviewHistory taskId={taskId} onWithdrawn={task.refresh} onDecided={task.refresh} />}
    </TaskDetailFrame>
  );
}

interface FailedViewProps {
  readonly taskId: BusinessId;
  readonly error: string;
  readonly onReload: () => void;
}

export function FailedView({ taskId, error, onReload }: FailedViewProps) {
  const translate = useTranslate();
  const isUnsubmitted = ['还没创建完成', '尚未发布', '尚未审核通过'].some((words) => error.includes(words));
  const readAgain = <CommandButton text="重新读取" track="pages/TaskDetailPage.load.2" onPress={onReload} />;
  if (!isUnsubmitted) {
    return (
      <NotThere title="任务详情读取失败" detail={error} list="/tasks" label="查看任务市场" track="pages/TaskDetailPage.Link.5">
        {readAgain}
      </NotThere>
    );
  }
  return (
    <>
      <TaskDetailState
        error
        title="这条任务还没提交"
        copy={error}
        action={
          <div className="tv-buttons">
            <Link
              className="tv-button is-primary"
              to={`/tasks/publish/regular?resumeTaskId=${encodeURIComponent(taskId)}`}
              data-track="pages/TaskDetailPage.Link.4"
            >
              {translate('回发布页继续')}
            </Link>
            {readAgain}
          </div>
        }
      />
      <TaskPrepayCancelPanel taskId={taskId} />
    </>
  );
}
