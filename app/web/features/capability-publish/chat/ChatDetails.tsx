import type { ReactNode } from 'react';
import { AiPublishReadinessCard } from '#web/features/ai-publish/AiPublishReadinessCard.tsx';
import { CardMedia } from '#web/features/capability-publish/CardMedia.tsx';
import type { CapabilityController } from '#web/features/capability-publish/capabilityController.ts';
import { readinessIn } from '#web/features/capability-publish/capabilityState.ts';
import { PrecheckButton } from '#web/features/capability-publish/PrecheckButton.tsx';
import { standingOf } from '#web/features/capability-publish/review/reviewStanding.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { quickEditWords, readinessFields } from './readinessFields.ts';

interface ChatDetailsProps {
  readonly controller: CapabilityController;
  readonly closeButton: ReactNode;
}

/** What the talk has settled, how it would fare in its review, and what shows earlier work. */
export function ChatDetails({ controller, closeButton }: ChatDetailsProps) {
  const state = useController(controller);
  const { session, form, busy, phase } = state;
  const standing = standingOf(session);
  const tell = (text: string) => controller.sendTurn({ text, immediate: true });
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
        {standing.workspaceEditable && <PrecheckButton controller={controller} label="刷新合规预检" />}
      </AiPublishReadinessCard>
      <CardMedia controller={controller} className="tv-panel" />
    </>
  );
}
