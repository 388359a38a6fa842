import { ArrowRight } from 'lucide-react';
import { Link } from 'react-router';
import { nodeNextAction } from '#web/features/task-lifecycle/nodes/nodeAction.ts';
import type { TaskDetailNode } from '#web/features/task-lifecycle/taskRecords.ts';
import type { TaskView } from '#web/features/task-lifecycle/taskView.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { NextAction } from '#web/shared/ui/RecordPage.tsx';
import { claimBlockText, stepTexts } from './nextStep.ts';

interface NextStepActionProps {
  readonly view: TaskView;
  /** A claim runs. */
  readonly busy: boolean;
  readonly onClaimTask: () => void;
  /** For a task without nodes. */
  readonly onClaimWhole: () => void;
  readonly onOpenNodes: () => void;
}

/** The one button of the next step, in the head of the page. */
export const NextStepAction = (props: NextStepActionProps) => (
  <NextAction hint={stepTexts[props.view.nextStep](props.view).text}>
    <StepButton {...props} />
  </NextAction>
);

function StepButton({ view, busy, onClaimTask, onClaimWhole, onOpenNodes }: NextStepActionProps) {
  const translate = useTranslate();
  const { nextStep, taskId, finalReady, claimableCount, wholeTaskClaimable, wholeTaskSplit, toDeliver, toReview } = view;
  const pageOf = (name: string) => `/tasks/${encodeURIComponent(taskId)}/${name}`;
  const nodesText = claimableCount > 0 ? '选择可领取节点' : '查看节点状态';
  const nodesButton = (text: string, track: string, isPrimary = true) => (
    <button className={`tv-button ${isPrimary ? 'is-primary' : ''}`} type="button" data-track={track} onClick={onOpenNodes}>
      {translate(text)}
      <ArrowRight className="tv-icon is-small" aria-hidden />
    </button>
  );

  switch (nextStep) {
    case 'final':
      return (
        <Link className="tv-button is-primary" to={pageOf('final-confirmation')} data-track="pages/TaskDetailPage.Link.5">
          {translate(finalReady ? '进入整单最终确认' : '查看整单确认门禁')}
        </Link>
      );
    case 'rating':
      return (
        <Link className="tv-button is-primary" to={pageOf('rating-archive')} data-track="pages/TaskDetailPage.Link.6">
          {translate('进入双方评价与归档')}
        </Link>
      );
    case 'deliver':
      if (toDeliver.length > 1) return nodesButton('查看待执行节点', 'pages/TaskDetailPage.setDetailTab.2');
      return <WorkLink view={view} node={toDeliver[0]} whole={{ text: '提交整单交付', page: 'whole-delivery' }} />;
    case 'review':
      if (toReview.length > 1) return nodesButton('查看待验收节点', 'pages/TaskDetailPage.setDetailTab.3');
      return <WorkLink view={view} node={toReview[0]} whole={{ text: '核对整单交付并验收', page: 'whole-acceptance' }} />;
    case 'waiting':
      if (view.openDisputeId)
        return (
          <Link
            className="tv-button is-primary"
            to={`/disputes/${encodeURIComponent(view.openDisputeId)}`}
            data-track="pages/TaskDetailPage.Link.14"
          >
            {translate('查看争议证据室')}
          </Link>
        );
      return nodesButton(view.nodes.length > 0 ? '查看节点状态' : '查看整单交付', 'pages/TaskDetailPage.setDetailTab', false);
    case 'whole_delivery':
      if (!view.detail.wholeDelivery.canClaim) return nodesButton('查看整单交付', 'pages/TaskDetailPage.setDetailTab.5', false);
      return (
        <CommandButton
          look="is-primary"
          text="领取整单"
          disabled={busy}
          track="pages/TaskDetailPage.claimWholeTask.2"
          onPress={onClaimWhole}
        />
      );
    case 'by_node':
      return nodesButton(nodesText, 'pages/TaskDetailPage.setDetailTab', claimableCount > 0);
    case 'whole_task':
      return (
        <>
          {wholeTaskSplit && nodesButton(nodesText, 'pages/TaskDetailPage.setDetailTab.4', claimableCount > 0)}
          <CommandButton
            look="is-primary"
            text={wholeTaskClaimable ? '确认整单领取' : claimBlockText(view)}
            disabled={!wholeTaskClaimable || busy}
            track="pages/TaskDetailPage.openTaskClaim"
            onPress={onClaimTask}
          />
        </>
      );
  }
}

interface WorkLinkProps {
  readonly view: TaskView;
  /** Missing where the task is one piece. */
  readonly node: TaskDetailNode | undefined;
  readonly whole: { readonly text: string; readonly page: string };
}

/** Where only one thing waits, the way leads straight to it. */
function WorkLink({ view, node, whole }: WorkLinkProps) {
  const translate = useTranslate();
  const action = node && nodeNextAction(node, view);
  const { text, to, track } =
    action?.kind === 'link'
      ? action
      : { text: whole.text, to: `/tasks/${encodeURIComponent(view.taskId)}/${whole.page}`, track: `pages/TaskDetailPage.${whole.page}` };
  return (
    <Link className="tv-button is-primary" to={to} data-track={track}>
      {translate(text)}
      <ArrowRight className="tv-icon is-small" aria-hidden />
    </Link>
  );
}
