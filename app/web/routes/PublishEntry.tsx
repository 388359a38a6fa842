import { CapabilityResumeGate } from '#web/features/capability-publish/CapabilityResumeGate.tsx';
import { TaskPublishEntryDialog } from '#web/features/task-publish/entry/TaskPublishEntryDialog.tsx';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import type { PublishAction } from './usePreviewActions.ts';

interface PublishEntryProps {
  readonly action: PublishAction;
  readonly onClose: () => void;
}

/** Begins publishing. The dialog starts afresh for another account. */
export default function PublishEntry({ action, onClose }: PublishEntryProps) {
  const userId = useCurrentUserId();
  if (action === '发布能力卡') return <CapabilityResumeGate onClose={onClose} />;
  return <TaskPublishEntryDialog key={userId} onClose={onClose} />;
}
