import { TriangleAlert } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';

interface SubmissionOutcomeProps<Command> {
  readonly submission: {
    readonly phase: string;
    readonly busy: boolean;
    readonly notice: string;
    readonly error: string;
    readonly held?: Command | undefined;
    readonly read: () => unknown;
    readonly recover: () => unknown;
    readonly discard: (command: Command) => unknown;
  };
  readonly readLabel: string;
  /** Some commands are never sent a second time. */
  readonly canRepeat?: boolean;
  readonly track: string;
}

/** What became of a submission. Where nobody knows, there are ways on: nothing is sent again by itself. */
export function SubmissionOutcome<Command>({ submission, readLabel, canRepeat = true, track }: SubmissionOutcomeProps<Command>) {
  const translate = useTranslate();
  const { phase, busy, notice, error, held, read, recover, discard } = submission;
  return (
    <>
      <Notice tone={phase === 'complete' ? 'success' : 'info'} text={translate(notice)} />
      {phase === 'unknown' && held ? (
        <section className="tv-notice is-warning" aria-label={translate('提交结果待核对')}>
          <TriangleAlert className="tv-icon" aria-hidden />
          <div>
            <p role="status">{translate(error)}</p>
            <div className="tv-buttons">
              <CommandButton text={readLabel} disabled={busy} track={`${track}.read`} onPress={read} />
              {canRepeat && <CommandButton text="核对未完成请求并继续" disabled={busy} track={`${track}.recover`} onPress={recover} />}
              <CommandButton
                look="is-quiet"
                text="核对后放弃原请求"
                disabled={busy}
                track={`${track}.discard`}
                onPress={() => discard(held)}
              />
            </div>
          </div>
        </section>
      ) : (
        <Notice tone="error" text={translate(error)} />
      )}
    </>
  );
}
