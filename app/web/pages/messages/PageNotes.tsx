import { CircleAlert } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { WaitingNote } from '#web/shared/ui/WaitingNote.tsx';
import type { FailedRequest } from './useAddressRequests.ts';

interface PageNotesProps {
  readonly error: string;
  readonly failedRequest: FailedRequest;
  /** What is being done to get an agent ready. */
  readonly stage: string;
}

export function PageNotes({ error, failedRequest, stage }: PageNotesProps) {
  const translate = useTranslate();
  return (
    <>
      {error && (
        <p className="messages-bar is-error" role="alert">
          <CircleAlert className="tv-icon is-small" aria-hidden />
          {translate('部分消息数据读取失败：')}
          {error}
        </p>
      )}
      {failedRequest.error && (
        <p className="messages-bar is-error" role="alert">
          <CircleAlert className="tv-icon is-small" aria-hidden />
          {failedRequest.error}
          <button
            className="tv-button is-quiet is-small"
            type="button"
            data-track="pages/MessagesPage.retryRequest"
            onClick={failedRequest.retry}
          >
            {translate('重试')}
          </button>
        </p>
      )}
      {stage && <WaitingNote text={stage} />}
    </>
  );
}
