import { Paperclip } from 'lucide-react';
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { AiPublishMessages } from '#web/features/ai-publish/AiPublishMessages.tsx';
import { AiPublishRejectRepairCard } from '#web/features/ai-publish/AiPublishRejectRepairCard.tsx';
import { AssistantAtWork } from '#web/features/ai-publish/AssistantAtWork.tsx';
import { AssistantComposer } from '#web/features/ai-publish/AssistantComposer.tsx';
import { AssistantWorkspace } from '#web/features/ai-publish/AssistantWorkspace.tsx';
import { TalkMessage } from '#web/features/ai-publish/TalkMessage.tsx';
import { CapabilityReviewPanel, isReviewWorthShowing } from '#web/features/capability-publish/CapabilityReviewPanel.tsx';
import type { CapabilityController } from '#web/features/capability-publish/capabilityController.ts';
import { isAdopted, isComplete } from '#web/features/capability-publish/capabilityState.ts';
import { rejectReasonOf, standingOf } from '#web/features/capability-publish/review/reviewStanding.ts';
import { WorkspaceNotices } from '#web/features/capability-publish/WorkspaceNotices.tsx';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { ChatDetails } from './ChatDetails.tsx';
import { capabilityRepairChips, packageRepairChips } from './chatPrompts.ts';
import { NextStep } from './NextStep.tsx';

interface CapabilityPublishChatProps {
  readonly controller: CapabilityController;
  /** The ways of publishing. */
  readonly tabs: ReactNode;
  readonly onOpenForm: () => void;
}

const assistant = '能力助手';
const track = 'features/capability-publish/CapabilityPublishWorkspace';

/** Writes a capability card by talking it over with the assistant. */
export function CapabilityPublishChat({ controller, tabs, onOpenForm }: CapabilityPublishChatProps) {
  const translate = useTranslate();
  const state = useController(controller);
  const { session, form, prompt, busy, phase, turn, notice, error } = state;
  const standing = standingOf(session);
  const { packageOnly, workspaceEditable } = standing;
  const messages = (session?.messages ?? []).filter(({ content }) => content.trim());
  const hasSpokenLast = messages.at(-1)?.role === 'assistant';
  const isReviewShown = isReviewWorthShowing(session);
  const isSentBack = standing.rejected && workspaceEditable;
  const mayAct = busy === '' && phase === 'ready';
  const isOpen = workspaceEditable && phase === 'ready';
  const pick = (words: string, immediate: boolean) =>
    immediate ? controller.sendTurn({ text: words, immediate }) : controller.pickWords(words);

  return (
    <AssistantWorkspace
      label="AI 发布能力卡"
      tabs={tabs}
      track={track}
      newest={[messages.length, isAdopted(state), notice, error, busy, session?.card?.reviewStatus, session?.pack?.reviewStatus].join()}
      details={(closeButton) => <ChatDetails controller={controller} closeButton={closeButton} />}
      composer={({ isOpen: areDetailsOpen, setOpen }) =>
        workspaceEditable && (
          <AssistantComposer
            label="描述能力或补充约定"
            placeholder="描述你的服务，或补充交付约定…"
            longest={3000}
            value={prompt}
            disabled={phase !== 'ready'}
            canSend={mayAct && prompt.trim() !== ''}
            onChange={controller.setPrompt}
            onSend={() => controller.sendTurn()}
            onStop={turn && controller.stopTurn}
            tracks={{ field: `${track}.textarea`, send: `${track}.sendCapabilityTurn`, stop: `${track}.stopCapabilityTurn` }}
          >
            <button
              className="tv-button is-quiet is-small"
              type="button"
              aria-label={translate('案例材料')}
              aria-expanded={areDetailsOpen}
              data-track={`${track}.setMediaPanelOpen`}
              onClick={() => setOpen(!areDetailsOpen)}
            >
              <Paperclip className="tv-icon" aria-hidden />
              <span>{translate('案例材料')}</span>
            </button>
            {controller.isEdited() && <span className="tv-hint">{translate('发送时将一并保存当前修改。')}</span>}
          </AssistantComposer>
        )
      }
    >
      {messages.length > 0 && <AiPublishMessages assistant={assistant} messages={messages} />}
      {isReviewShown && (
        <TalkMessage assistant={assistant} follows={hasSpokenLast}>
          <div className="tv-panels">
            <CapabilityReviewPanel controller={controller} onRepair={onOpenForm} />
          </div>
        </TalkMessage>
      )}
      {session && isSentBack && (
        <AiPublishRejectRepairCard
          title={packageOnly ? '主服务包审核未通过（能力卡已锁定）' : '上次发布审核未通过'}
          subtitle={packageOnly ? '仅修订主服务包条款后即可重提' : '修改后可直接重新提交'}
          rejectReason={rejectReasonOf(session)}
          fallbackReason="请根据审核意见补充完善能力说明与主服务包条款。"
          repairChips={packageOnly ? packageRepairChips : capabilityRepairChips}
          disabled={!mayAct}
          onPickRepair={pick}
        />
      )}
      {standing.isAbandoned && (
        <Notice tone="info" text={translate('这份草稿已放弃。')}>
          <Link className="tv-button is-small" to="/capabilities" data-track={`${track}.Link`}>
            {translate('返回能力市场')}
          </Link>
        </Notice>
      )}
      {isOpen && (
        <NextStep
          controller={controller}
          messages={messages}
          follows={(isReviewShown || hasSpokenLast) && !isSentBack}
          disabled={!mayAct}
          onPick={pick}
          onOpenForm={onOpenForm}
        />
      )}
      {isOpen && controller.isEdited() && !isComplete(state) && (
        <Notice tone="warning" text={translate('有修改还没有保存到账号。')}>
          <div className="tv-buttons">
            <CommandButton
              look="is-small"
              text="保存草稿"
              disabled={!mayAct || !form.capabilityName.trim()}
              track={`${track}.saveCapabilityDraft.2`}
              onPress={() => controller.save()}
            />
            <CommandButton look="is-small" text="继续填写资料" track={`${track}.openForm.3`} onPress={onOpenForm} />
          </div>
        </Notice>
      )}
      {busy && <AssistantAtWork assistant={assistant} text={turn?.text} stage={turn?.stage || busy} />}
      <WorkspaceNotices controller={controller} />
    </AssistantWorkspace>
  );
}
