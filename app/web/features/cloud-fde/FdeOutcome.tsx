import { useState } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import type { SeenRecord } from '#web/shared/commands/recordReader.ts';
import type { createTwoSidedController } from '#web/shared/commands/twoSidedController.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import type { FdeCaseRecord, FdeHomeRecord } from './fdeRecord.ts';

interface FdeOutcomeProps {
  readonly controller: Pick<ReturnType<typeof createTwoSidedController>, 'getState' | 'subscribe' | 'clearError'> & {
    readonly record: FdeCaseRecord | FdeHomeRecord;
  };
  /** On this page the record of the controller is a side matter. That it could not be read is not worth a notice. */
  readonly isAside?: boolean;
}

/** What became of the last command, or why nothing could be read. */
export function FdeOutcome({ controller, isAside = false }: FdeOutcomeProps) {
  const { sent, notice, error, busy } = useController(controller);
  // The controller outlives its page. A success from before this visit is no news.
  const [sentBefore] = useState(() => controller.getState().sent);
  const { readError } = useController<SeenRecord<unknown>>(controller.record);
  const refresh = (
    <CommandButton
      look="is-small"
      text="刷新核对"
      disabled={busy !== undefined}
      track="features/cloud-fde/DeskOutcome.refresh"
      onPress={async () => {
        // Once the newest state is on screen, there is nothing left to look up.
        if (await controller.record.refresh()) controller.clearError();
      }}
    />
  );
  return (
    <>
      <Notice tone="error" text={error || isAside ? '' : readError}>
        {refresh}
      </Notice>
      <FocusedNotice key={`error-${sent?.requestId}`} tone="error" text={error}>
        {refresh}
      </FocusedNotice>
      <FocusedNotice key={`notice-${sent?.requestId}`} tone="success" text={sent === sentBefore ? '' : notice} />
    </>
  );
}
