import type { ReactNode } from 'react';
import { AiPublishReadinessCard } from '#web/features/ai-publish/AiPublishReadinessCard.tsx';
import { CardMedia } from '#web/features/capability-publish/CardMedia.tsx';
import type { CapabilityDesk } from '#web/features/capability-publish/capabilityDesk.ts';
import { readinessIn } from '#web/features/capability-publish/capabilityState.ts';
import { PrecheckButton } from '#web/features/capability-publish/PrecheckButton.tsx';
import { standingOf } from '#web/features/capability-publish/review/reviewStanding.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { quickEditWords, readinessFields } from './readinessFields.ts';

interface ChatDetailsProps {
  readonly desk: CapabilityDesk;
  readonly closeButton: ReactNode;
}

/** What the talk has settled, how it would fare in its review, and what shows earlier work. */
export function ChatDetails({ desk, closeButton }: ChatDetailsProps) {
  const state = useController(desk);
  const { session, form, busy, phase } = state;
  const standing = standingOf(session);
  const tell = (text: string) => desk.sendTurn({ text, immediate: true });
  return (
    <>
      <AiPublishReadinessCard
        title="能力卡与服务约定"
        hasLongTitle
        talkId={session?.sessionId}
        fields={readinessFields(form, standing)}
        readiness={readinessIn(state)}
        disabled={busy !== '' || phase !== 'ready' || !standing.workspaceEditable}
        onQuickEdit={({ key }, value) => tell(quickEditWords(key, value))}
        onApplySuggestion={tell}
        headEnd={closeButton}
      >
        {standing.workspaceEditable && <PrecheckButton desk={desk} label="刷新合规预检" />}
      </AiPublishReadinessCard>
      <CardMedia desk={desk} className="tv-panel" />
    </>
  );
}
