import { Link } from 'react-router';
import type { PostReviewStatus } from '#web/features/task-publish/publishTask.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';

const track = 'features/task-publish/ReviewResult';

interface ReviewResultProps {
  readonly taskId: string;
  readonly result: PostReviewStatus;
  readonly busy: boolean;
  readonly error: string;
  readonly onRead: () => unknown;
}

/** What there is to do once the task has passed its review. */
export function ReviewResult({ taskId, result, busy, error, onRead }: ReviewResultProps) {
  const translate = useTranslate();
  return (
    <section className="tv-panels" aria-label={translate('任务审核结果')} aria-busy={busy}>
      <div className="tv-panel">
        <header className="tv-panel-head">
          <h2>{translate(result.title)}</h2>
        </header>
        <Notice tone="success" text={translate(result.notice)} />
        <Notice tone="error" text={translate(error)} />
      </div>
      <div className="tv-panel tv-formfoot">
        <div className="tv-buttons" />
        <CommandButton text="刷新任务状态" disabled={busy} track={`${track}.read`} onPress={onRead} />
        <Link className="tv-button is-primary" to={`/tasks/${encodeURIComponent(taskId)}`} data-track={`${track}.Link`}>
          {translate(result.action)}
        </Link>
      </div>
    </section>
  );
}
