import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { pickText } from '#web/shared/api/answerReaders.ts';
import { CapabilityResumeDialog } from './CapabilityResumeDialog.tsx';

/** Begins publishing a card, afresh for another account. */
export function CapabilityResumeGate({ onClose }: { readonly onClose: () => void }) {
  const { profile } = useAuth();
  const userId = profile && pickText(profile, 'userId', 'id');
  return userId && <CapabilityResumeDialog key={userId} onClose={onClose} />;
}
