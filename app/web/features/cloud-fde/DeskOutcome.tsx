import { useController } from '#web/shared/commands/controllerFrame.ts';
import type { SeenRecord } from '#web/shared/commands/recordReader.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';

interface DeskOutcomeProps {
  readonly desk: {
    getState(): { readonly busy?: string | undefined; readonly notice: string; readonly error: string };
    subscribe(listener: () => void): () => void;
    dropError(): void;
    readonly record: {
      getState(): SeenRecord<unknown>;
      subscribe(listener: () => void): () => void;
      refresh(): Promise<unknown>;
    };
  };
}

/** What became of the last command, or why nothing could be read. */
export function DeskOutcome({ desk }: DeskOutcomeProps) {
  const { notice, error, busy } = useController(desk);
  const { readError } = useController(desk.record);
  return (
    <>
      <Notice tone="error" text={error || readError}>
        <button
          className="tv-button is-small"
          type="button"
          disabled={busy !== undefined}
          data-track="features/cloud-fde/DeskOutcome.refresh"
          onClick={async () => {
            // Once the newest state is on screen, there is nothing left to look up.
            if (await desk.record.refresh()) desk.dropError();
          }}
        >
          刷新核对
        </button>
      </Notice>
      <Notice tone="success" text={notice} />
    </>
  );
}
