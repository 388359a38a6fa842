import { TriangleAlert } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface OpenSubmissionProps {
  /** What is known of it. */
  readonly text: string;
  readonly readLabel: string;
  readonly busy: boolean;
  readonly track: string;
  readonly onRead: () => unknown;
  /** Nothing for a command that is never sent a second time. */
  readonly onRecover?: (() => unknown) | undefined;
  readonly onDiscard: () => unknown;
}

/** A submission whose outcome nobody knows, and the ways on. Nothing is sent again by itself. */
export function OpenSubmission({ text, readLabel, busy, track, onRead, onRecover, onDiscard }: OpenSubmissionProps) {
  const translate = useTranslate();
  return (
    <section className="tv-notice is-warning" aria-label={translate('提交结果待核对')}>
      <TriangleAlert className="tv-icon" aria-hidden />
      <div>
        <p role="status">{translate(text)}</p>
        <div className="tv-buttons">
          <button className="tv-button" type="button" disabled={busy} data-track={`${track}.read`} onClick={onRead}>
            {translate(readLabel)}
          </button>
          {onRecover && (
            <button className="tv-button" type="button" disabled={busy} data-track={`${track}.recover`} onClick={onRecover}>
              {translate('核对未完成请求并继续')}
            </button>
          )}
          <button className="tv-button is-quiet" type="button" disabled={busy} data-track={`${track}.discard`} onClick={onDiscard}>
            {translate('核对后放弃原请求')}
          </button>
        </div>
      </div>
    </section>
  );
}
