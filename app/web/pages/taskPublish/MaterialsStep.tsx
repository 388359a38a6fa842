import type { PublishStepProps } from '#web/features/task-publish/entry/publishPage.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { TaskMaterials } from './panels.tsx';

export function MaterialsStep({ page }: PublishStepProps) {
  const { draft } = useController(page);
  return <TaskMaterials sessionId={draft.serverSessionId ?? ''} onBusy={() => undefined} />;
}
