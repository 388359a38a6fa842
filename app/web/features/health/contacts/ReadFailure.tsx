import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';

interface ReadFailureProps {
  readonly error: string;
  /** When that was read which still stands on the page; undefined for nothing. */
  readonly readAt: number | undefined;
  readonly isReading: boolean;
  readonly track: string;
  readonly onRetry: () => unknown;
}

/** Why something could not be read, and how old that is which is shown in its place. */
export function ReadFailure({ error, readAt, isReading, track, onRetry }: ReadFailureProps) {
  const translate = useTranslate();
  const age = readAt && `${translate('以下内容读取于')} ${timeText(readAt)}`;
  return (
    <Notice tone={age ? 'warning' : 'error'} title={age || undefined} text={translate(error)}>
      <button className="tv-button is-small" type="button" disabled={isReading} data-track={track} onClick={onRetry}>
        {translate('重新读取')}
      </button>
    </Notice>
  );
}
