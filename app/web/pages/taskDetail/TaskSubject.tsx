import { RefreshCw } from 'lucide-react';
import { TaskGroupEntry } from '#web/features/messaging/TaskGroupEntry.tsx';
import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { taskStatusLabel } from '#web/shared/format/statusLabels.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface TaskSubjectProps {
  readonly taskId: BusinessId;
  readonly detail: TaskDetail;
  readonly eyebrow: string;
  readonly summary: string;
  readonly state: string;
  /** Empty for a private project, which moves no money. */
  readonly amount: string;
  readonly refresh?: { readonly track: string; readonly disabled?: boolean; readonly onRefresh: () => void };
}

/** What a task is about, how it stands and what it pays. */
export function TaskSubject({ taskId, detail, eyebrow, summary, state, amount, refresh }: TaskSubjectProps) {
  const translate = useTranslate();
  const isPrivate = detail.taskMode === 'private_project';
  return (
    <header className="tv-subject">
      <div>
        <small>
          {translate(eyebrow)} · {translate('任务 ID')} {detail.taskId || taskId}{' '}
          {/* Whoever takes the task, or a part of it, joins the group. */}
          <TaskGroupEntry key={`${state} ${detail.claimRelease.scope}`} taskId={taskId} />
        </small>
        <h2>{detail.title || `任务 #${taskId}`}</h2>
        {summary && summary !== detail.title && <p>{summary}</p>}
      </div>
      <dl className="tv-figures">
        <div>
          <dt>{translate('任务状态')}</dt>
          <dd>{translate(taskStatusLabel(state))}</dd>
        </div>
        <div>
          <dt>{translate('任务报酬')}</dt>
          <dd>{isPrivate ? translate('不涉及资金') : moneyText(amount)}</dd>
        </div>
      </dl>
      {refresh && (
        <button
          className="tv-button is-quiet"
          type="button"
          aria-label={translate('刷新状态')}
          title={translate('刷新状态')}
          disabled={refresh.disabled}
          data-track={refresh.track}
          onClick={refresh.onRefresh}
        >
          <RefreshCw className="tv-icon" aria-hidden />
          <span>{translate('刷新状态')}</span>
        </button>
      )}
    </header>
  );
}
