import { ArrowRight } from 'lucide-react';
import { Link } from 'react-router';
import { serviceNow } from '#web/shared/api/serviceClock.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { claimBlockText, deadlineOf, stepTexts, timeLeftText } from './nextStep.ts';
import type { TaskView } from './taskView.ts';
import './NextStepPanel.css';

interface NextStepPanelProps {
  readonly view: TaskView;
  /** A claim runs. */
  readonly busy: boolean;
  readonly onClaimTask: () => void;
  readonly onOpenNodes: () => void;
}

/** Who has to do what until when, and the one button for it. */
export function NextStepPanel({ view, busy, onClaimTask, onOpenNodes }: NextStepPanelProps) {
  const translate = useTranslate();
  const { title, text, status, isReady } = stepTexts[view.nextStep](view);
  const deadline = deadlineOf(view, serviceNow());
  const isOwnTurn = view.nextStep !== view.strategy;
  return (
    <section
      className={`task-next ${isReady || isOwnTurn ? 'is-open' : ''}`}
      aria-label={translate(isOwnTurn ? '当前账号下一步' : '领取方式')}
    >
      <div>
        <small>{translate(isOwnTurn ? '当前账号下一步' : '领取方式')}</small>
        <h3>{translate(title)}</h3>
        {deadline && (
          <p className="task-next-deadline">
            <strong>{deadline.text}</strong>
            <span className={`tv-tag ${deadline.leftMs < 0 ? 'is-error' : 'is-info'} tv-countdown`}>{timeLeftText(deadline.leftMs)}</span>
          </p>
        )}
        {status && <p>{translate(status)}</p>}
        <p className="tv-hint">{translate(text)}</p>
      </div>
      <div className="tv-buttons">
        <StepAction view={view} busy={busy} onClaimTask={onClaimTask} onOpenNodes={onOpenNodes} />
      </div>
    </section>
  );
}

function StepAction({ view, busy, onClaimTask, onOpenNodes }: NextStepPanelProps) {
  const translate = useTranslate();
  const { nextStep, taskId, finalReady, claimableCount, wholeTaskClaimable, wholeTaskSplit } = view;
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
      return nodesButton('查看待执行节点', 'pages/TaskDetailPage.setDetailTab.2');
    case 'review':
      return nodesButton('查看待验收节点', 'pages/TaskDetailPage.setDetailTab.3');
    case 'whole_delivery':
      return nodesButton('查看整单交付', 'pages/TaskDetailPage.setDetailTab.5');
    case 'by_node':
      return nodesButton(nodesText, 'pages/TaskDetailPage.setDetailTab', claimableCount > 0);
    case 'whole_task':
      return (
        <>
          {wholeTaskSplit && nodesButton(nodesText, 'pages/TaskDetailPage.setDetailTab.4', claimableCount > 0)}
          <button
            className="tv-button is-primary"
            type="button"
            disabled={!wholeTaskClaimable || busy}
            data-track="pages/TaskDetailPage.openTaskClaim"
            onClick={onClaimTask}
          >
            {translate(wholeTaskClaimable ? '确认整单领取' : claimBlockText(view))}
          </button>
        </>
      );
  }
}
