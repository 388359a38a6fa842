import { FileText } from 'lucide-react';
import { AiPublishMessages } from '#web/features/ai-publish/AiPublishMessages.tsx';
import { AiPublishRejectRepairCard } from '#web/features/ai-publish/AiPublishRejectRepairCard.tsx';
import { AssistantAtWork } from '#web/features/ai-publish/AssistantAtWork.tsx';
import { AssistantComposer } from '#web/features/ai-publish/AssistantComposer.tsx';
import { AssistantWorkspace } from '#web/features/ai-publish/AssistantWorkspace.tsx';
import type { DynamicChip } from '#web/features/ai-publish/publishGuidance.ts';
import { QuickAnswers } from '#web/features/ai-publish/QuickAnswers.tsx';
import { TalkMessage } from '#web/features/ai-publish/TalkMessage.tsx';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { assistant, repairChips, scenarios } from './assistantWords.ts';
import { ComposerFeedback } from './ComposerFeedback.tsx';
import { ComposerFoot } from './ComposerFoot.tsx';
import { isOpen, standingText } from './composerState.ts';
import type { ComposerTools } from './composerTools.ts';
import { noReasonGiven, track } from './labels.ts';
import { PostEditor } from './PostEditor.tsx';
import { PostReadiness } from './PostReadiness.tsx';
import { PostSettings } from './PostSettings.tsx';
import { communityPostLimits } from './postForm.ts';
import { isCommunityPostLocked } from './publishSession.ts';

/** Writes a post by talking with the assistant. The draft stands beside the talk, and is what counts. */
export function AssistantMode(tools: ComposerTools) {
  const { controller, tabs, ask, pickReference, pickPost, addFiles } = tools;
  const translate = useTranslate();
  const state = useController(controller);
  const { session, prompt, turn, busy, phase, notice, error } = state;
  const isWritable = isOpen(state);
  const isLocked = isCommunityPostLocked(session);
  const messages = session?.messages ?? [];
  const chips = isLocked ? [] : (session?.chips ?? []);
  return (
    <AssistantWorkspace
      label="AI 发帖"
      tabs={tabs}
      track={track}
      detailsName="帖子草稿"
      isDraftBeside
      newest={[messages.length, notice, error, busy].join()}
      details={(closeButton) => (
        <>
          <PostEditor
            controller={controller}
            rows={6}
            onAddFiles={addFiles}
            head={
              <>
                <header className="tv-panel-head">
                  <h2>{translate('帖子草稿')}</h2>
                  <p>{translate(standingText(state))}</p>
                  {closeButton}
                </header>
                {!isLocked && <p className="tv-hint">{translate('确认建议后采用，也可以直接编辑。')}</p>}
              </>
            }
          />
          <PostSettings controller={controller} onPick={pickReference} />
          <ComposerFoot controller={controller} ask={ask} isBesideTalk />
        </>
      )}
      composer={() => (
        <AssistantComposer
          label="AI 发帖需求"
          placeholder="描述你的想法，或让助手润色、起标题、做合规检查（Enter 发送，Shift+Enter 换行）…"
          longest={communityPostLimits.prompt}
          value={prompt}
          // While something runs, one may go on writing.
          disabled={isLocked || phase !== 'ready'}
          canSend={isWritable && prompt.trim() !== ''}
          onChange={controller.setPrompt}
          onSend={() => controller.sendTurn()}
          onStop={turn && controller.stopTurn}
          tracks={{ field: `${track}.textarea.2`, send: `${track}.button.9`, stop: `${track}.button.8` }}
        >
          <button
            className="tv-button is-quiet is-small"
            type="button"
            aria-label={translate('我的帖子')}
            disabled={busy !== ''}
            data-track={`${track}.openPicker.2`}
            onClick={pickPost}
          >
            <FileText className="tv-icon" aria-hidden />
            <span>{translate('我的帖子')}</span>
          </button>
        </AssistantComposer>
      )}
    >
      {messages.length > 0 ? <AiPublishMessages assistant={assistant} messages={messages} /> : <Beginning {...tools} />}
      {chips.length > 0 && (
        <TalkMessage assistant={assistant} follows>
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own frame. */}
          <div role="group" aria-label={translate('发帖快捷建议')}>
            <QuickAnswers
              answers={chips}
              disabled={!isWritable}
              track={`${track}.triggerChip`}
              onPick={(words) => pickChip(chips.find(({ value }) => value === words))}
            />
          </div>
        </TalkMessage>
      )}
      {!isLocked && <PostReadiness controller={controller} />}
      {session?.status === 'rejected' && !isLocked && (
        <AiPublishRejectRepairCard
          title="上次社区发帖审核未通过"
          subtitle="整改后可重新提交审核"
          rejectReason={session.rejectReason}
          fallbackReason={noReasonGiven}
          repairChips={repairChips}
          disabled={!isWritable}
          onPickRepair={(words, immediate) =>
            immediate ? controller.sendTurn(words, { action: 'polish', immediate }) : controller.pickWords(words)
          }
        />
      )}
      {turn && <AssistantAtWork assistant={assistant} text={turn.text} stage={turn.stage || '发帖助手正在理解你的想法…'} />}
      <ComposerFeedback controller={controller} ask={ask} />
    </AssistantWorkspace>
  );

  function pickChip(chip: DynamicChip | undefined) {
    if (!chip) return;
    const { value, kind, immediate } = chip;
    const actions = new Map([
      ['__action:pickTask', () => pickReference('task')],
      ['__action:pickCapability', () => pickReference('capability')],
      ['__action:addAttachment', addFiles],
    ]);
    const act = actions.get(value);
    if (act) act();
    else if (kind === 'polish' || kind === 'title') void controller.sendTurn(value, { action: kind });
    else if (kind === 'fix' || immediate)
      void controller.sendTurn(value, { immediate: true, applySnapshot: kind === 'fix' || kind === 'slot' });
    else controller.pickWords(value);
  }
}

/** What the assistant says before anything is said. */
function Beginning({ controller }: ComposerTools) {
  const translate = useTranslate();
  const state = useController(controller);
  return (
    <TalkMessage assistant={assistant}>
      <div className="tv-bubble">
        <strong>{translate('和 AI 一起写')}</strong>
        <p>{translate('描述想分享的内容，发帖助手将实时补全结构、提前预检合规风险并生成可采纳建议。')}</p>
        <p>{translate('可以从“这次完成了什么、有哪些经验、希望得到什么协作”开始描述。')}</p>
        <p>{translate('已有正文和附件会作为生成素材，AI 建议不会覆盖原正文，由你主动点击采用。')}</p>
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own frame. */}
      <div role="group" aria-label={translate('常见发帖场景模板')}>
        <QuickAnswers
          answers={scenarios.map(({ id, label, prompt }) => ({ id, label, value: prompt, immediate: false }))}
          disabled={!isOpen(state)}
          track={`${track}.button.7`}
          onPick={controller.pickWords}
        />
      </div>
    </TalkMessage>
  );
}
