import type { ClaimRelease } from '#web/features/task-lifecycle/taskRecords.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { releaseButtonLabel, releaseHint } from './claimTexts.ts';

interface ClaimReleaseBlockProps {
  readonly release: ClaimRelease;
  readonly busy: boolean;
  readonly error: string;
  readonly onRelease: () => void;
}

export function ClaimReleaseBlock({ release, busy, error, onRelease }: ClaimReleaseBlockProps) {
  const { scope, canCancel, blockHint } = release;
  if (!scope) return null;
  const label = releaseButtonLabel(release);
  return (
    <section className="tv-panel">
      <p className="tv-hint">{releaseHint(release)}</p>
      <CommandButton
        look="is-danger"
        text={label}
        busyText={label}
        isBusy={busy}
        disabled={!canCancel}
        track="pages/TaskDetailPage.releaseClaim"
        onPress={onRelease}
      />
      {!canCancel && blockHint && <p className="tv-hint">{blockHint}</p>}
      <Notice tone="error" text={error} />
    </section>
  );
}
