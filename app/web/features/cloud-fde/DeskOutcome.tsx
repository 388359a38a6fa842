import { useState } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import type { SeenRecord } from '#web/shared/commands/recordReader.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';

interface DeskOutcomeProps {
  readonly desk: {
    getState(): { readonly busy?: string | undefined; readonly sent?: object; readonly notice: string; readonly error: string };
    subscribe(listener: () => void): () => void;
    dropError(): void;
    readonly record: {
      getState(): SeenRecord<unknown>;
      subscribe(listener: () => void): () => void;
      refresh(): Promise<unknown>;
    };
  };
  /** What the desk reads is only beside the point here, and nobody misses it. */
  readonly isAside?: boolean;
}

/** What became of the last command, or why nothing could be read. */
export function DeskOutcome({ desk, isAside = false }: DeskOutcomeProps) {
  const { sent, notice, error, busy } = useController(desk);
  // A desk outlives its page. That something went well then is no news.
  const [sentBefore] = useState(() => desk.getState().sent);
  const { readError } = useController(desk.record);
  return (
    <>
      <Notice tone="error" text={error || (isAside ? '' : readError)}>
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
      <Notice tone="success" text={sent === sentBefore ? '' : notice} />
    </>
  );
}
