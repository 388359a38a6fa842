import { useController } from '#web/shared/commands/controllerFrame.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import type { CaseController } from './caseController.ts';

const track = 'features/task-publish/PortableWorkflowPage.run.7';

/** Reads the case again. It works at all times, for it is the way out of an open outcome. */
export function CaseRefresh({ controller }: { readonly controller: CaseController }) {
  const { running } = useController(controller);
  return (
    <CommandButton look="is-quiet" text="刷新状态" busyText="刷新状态" isBusy={running} track={track} onPress={controller.refreshCase} />
  );
}
