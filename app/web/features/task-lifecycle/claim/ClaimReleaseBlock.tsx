import type { ClaimRelease } from '#web/features/task-lifecycle/taskRecords.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { releaseButtonLabel, releaseHint } from './claimTexts.ts';

interface ClaimReleaseBlockProps {
  readonly release: ClaimRelease;
  readonly busy: boolean;
  readonly error: string;
  readonly onRelease: () => void;
}

export function ClaimReleaseBlock({ release, busy, error, onRelease }: ClaimReleaseBlockProps) {
  const translate = useTranslate();
  const { scope, canCancel, blockHint } = release;
  if (!scope) return null;
  return (
    <section className="tv-panel">
      <p className="tv-hint">{releaseHint(release)}</p>
      <button
        className="tv-button is-danger"
        type="button"
        disabled={busy || !canCancel}
        aria-busy={busy}
        data-track="pages/TaskDetailPage.releaseClaim"
        onClick={onRelease}
      >
        {busy && <span className="tv-spinner" />}
        {translate(releaseButtonLabel(release))}
      </button>
      {!canCancel && blockHint && <p className="tv-hint">{blockHint}</p>}
      {error && (
        <p className="tv-error" role="alert">
          {error}
        </p>
      )}
    </section>
  );
}
