/*
 * Shows how the read of a list stands: a status line while it runs, an alert with a retry button
 * after a failure, and nothing otherwise. The retry button calls the `refresh` of the same read.
 */
import { CircleAlert } from 'lucide-react';
import type { LatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import './LiveCatalogStatus.css';

type ReadState = Pick<LatestRead<unknown>, 'isReading' | 'error' | 'refresh'>;

/** Tells that a list is on its way, or why it did not come. */
export function LiveCatalogStatus({ state: { isReading, error, refresh } }: { readonly state: ReadState }) {
  const translate = useTranslate();
  // Checked before the error, so a retry shows the loading line even if the last error is still
  // set.
  if (isReading) {
    return (
      <p className="live-catalog-loading" role="status">
        {translate('正在读取…')}
      </p>
    );
  }
  if (!error) return null;
  return (
    <div className="tv-notice is-error" role="alert">
      <CircleAlert className="tv-icon" aria-hidden />
      <p>{error}</p>
      <button type="button" className="tv-button is-small" data-track="live/catalog.button" onClick={refresh}>
        {translate('重试')}
      </button>
    </div>
  );
}
