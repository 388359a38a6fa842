import { TaskClosureHeading } from '#web/features/task-lifecycle/closureWidgets.tsx';
import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { canSupplementEscrow } from '#web/features/task-lifecycle/taskRules.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import type { PublisherCommands } from './publisherCommands.ts';

interface PublisherListingPanelProps {
  readonly detail: TaskDetail;
  readonly publisher: PublisherCommands;
}

/** Lets the publisher take a task off the market, put it back, or change it. */
export function PublisherListingPanel({ detail, publisher }: PublisherListingPanelProps) {
  const translate = useTranslate();
  // The service leaves it out of tasks that were never taken off.
  const isListed = detail.poolListed !== 0;
  const actions = [
    {
      isOffered: detail.canUnlistFromPool,
      title: '下架任务',
      text: '退出任务大厅，不再被领取。已托管的报酬保持不动。',
      track: 'pages/TaskDetailPage.onToggleListing',
      act: publisher.unlist,
    },
    {
      isOffered: detail.canRelistToPool,
      title: '重新上架',
      text: '恢复出现在任务大厅，立即可被领取。',
      track: 'pages/TaskDetailPage.onToggleListing.2',
      act: publisher.relist,
    },
    {
      isOffered: detail.canEditApprovedTask,
      title: '修改内容并重新送审',
      text: '可改标题、说明、验收标准与节点文字；金额和节点数量不可改。',
      track: 'pages/TaskDetailPage.onOpenEdit',
      act: publisher.openEdit,
    },
  ].filter(({ isOffered }) => isOffered);
  return (
    <section className="tv-panel" aria-label={translate('发布管理')}>
      <TaskClosureHeading
        eyebrow="发布管理"
        title={isListed ? '任务在架中' : detail.canRelistToPool ? '任务已下架' : '任务不在任务大厅'}
        aside={isListed ? '服务者可见' : '服务者不可见'}
      />
      <Notice
        tone="warning"
        title={translate('修改未通过审核，任务仍按原内容进行')}
        text={canSupplementEscrow(detail) && detail.rejectReason ? `${translate('驳回原因：')}${detail.rejectReason}` : ''}
      />
      <FocusedNotice tone="success" text={translate(publisher.notice)} />
      {/* What concerns the words that are being changed stands in their form. */}
      <FocusedNotice tone="error" text={publisher.words ? '' : translate(publisher.error)} />
      {actions.length > 0 && (
        <div className="tv-rows">
          {actions.map(({ title, text, track, act }) => (
            <div key={track} className="tv-row">
              <div className="tv-row-main">
                <small>{translate(text)}</small>
              </div>
              <CommandButton text={title} disabled={publisher.busy} track={track} onPress={act} />
            </div>
          ))}
        </div>
      )}
      {detail.publisherActionHint && <p className="tv-hint">{detail.publisherActionHint}</p>}
    </section>
  );
}
