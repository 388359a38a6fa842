import { AiPublishReadinessCard } from '#web/features/ai-publish/AiPublishReadinessCard.tsx';
import { AiPublishRejectRepairCard } from '#web/features/ai-publish/AiPublishRejectRepairCard.tsx';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { ComposerFoot } from './ComposerFoot.tsx';
import { isOpen, readinessIn, standingText } from './composerState.ts';
import type { ComposerTools } from './composerTools.ts';
import { noReasonGiven, track } from './labels.ts';
import { PostEditor } from './PostEditor.tsx';
import { PostSettings } from './PostSettings.tsx';
import { isCommunityPostLocked } from './publishSession.ts';
import './composer.css';

const repairChip = { label: '切到 AI 发帖一键整改', prompt: '请根据退回原因帮我整改并重新润色正文', immediate: false };

/** Writes a post by hand. */
export function PlainMode(props: ComposerTools & { readonly onAssistant: () => void }) {
  const { controller, tabs, ask, pickReference, pickPost, addFiles, onAssistant } = props;
  const translate = useTranslate();
  const state = useController(controller);
  const { session, busy } = state;
  const readiness = readinessIn(state);
  const isLocked = isCommunityPostLocked(session);
  return (
    <div className="tv-stack">
      <div className="tv-pagehead post-head">
        {tabs}
        <small className="tv-muted">{translate(standingText(state))}</small>
        <CommandButton look="is-quiet" text="我的帖子" disabled={busy !== ''} track={`${track}.openPicker.2`} onPress={pickPost} />
      </div>
      {session?.status === 'rejected' && !isLocked && (
        <AiPublishRejectRepairCard
          title="上次社区发帖审核未通过"
          subtitle="修改正文或切换到 AI 发帖辅助整改"
          rejectReason={session.rejectReason}
          fallbackReason={noReasonGiven}
          repairChips={[repairChip]}
          disabled={!isOpen(state)}
          onPickRepair={(prompt) => {
            controller.pickWords(prompt);
            onAssistant();
          }}
        />
      )}
      <div className="tv-columns">
        <div className="tv-panels">
          <PostEditor
            controller={controller}
            rows={8}
            onAddFiles={addFiles}
            head={
              <header className="tv-panel-head">
                <h2>{translate('帖子内容')}</h2>
                <p>{translate('分享进展、经验、作品或协作需求。')}</p>
              </header>
            }
          />
        </div>
        <aside className="tv-panels tv-side" aria-label={translate('发布设置')}>
          {!isLocked && (
            <AiPublishReadinessCard title="合规与审核预检" fields={[]} readiness={readiness} disabled={!isOpen(state)}>
              <div>
                <CommandButton
                  look="is-small"
                  text={readiness ? '重新预检' : '立即预检'}
                  disabled={!isOpen(state)}
                  track={`${track}.button.5`}
                  onPress={controller.runPrecheck}
                />
              </div>
            </AiPublishReadinessCard>
          )}
          <PostSettings controller={controller} onPick={pickReference} />
        </aside>
      </div>
      <ComposerFoot controller={controller} ask={ask} />
    </div>
  );
}
