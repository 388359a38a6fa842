import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { CapabilityResumeDialog } from '#web/features/capability-publish/CapabilityResumeDialog.tsx';
import { CommunityPublishEntryDialog } from '#web/features/community-publish/CommunityPublishEntryDialog.tsx';
import { TaskPublishEntryDialog } from '#web/features/task-publish/entry/TaskPublishEntryDialog.tsx';
import { pickText } from '#web/shared/api/answerReaders.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import type { PublishAction } from './usePreviewActions.ts';

interface PublishEntryProps {
  readonly action: PublishAction;
  readonly onClose: () => void;
}

/** Begins publishing. Each dialog starts afresh for another account. */
export function PublishEntry({ action, onClose }: PublishEntryProps) {
  const userId = useCurrentUserId();
  if (action === '发布能力卡') return <CapabilityResumeGate onClose={onClose} />;
  const Dialog = action === '发布任务' ? TaskPublishEntryDialog : CommunityPublishEntryDialog;
  return <Dialog key={userId} onClose={onClose} />;
}

function CapabilityResumeGate({ onClose }: { readonly onClose: () => void }) {
  const { profile } = useAuth();
  const userId = profile && pickText(profile, 'userId', 'id');
  return userId && <CapabilityResumeDialog key={userId} onClose={onClose} />;
}
