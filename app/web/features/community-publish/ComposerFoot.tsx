import { useEffect, useRef } from 'react';
import { isBlocked } from '#web/features/ai-publish/publishGuidance.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';
import { ComposerFeedback } from './ComposerFeedback.tsx';
import { isOpen, readinessIn } from './composerState.ts';
import type { ComposerTools } from './composerTools.ts';
import { track } from './labels.ts';
import { isCommunityPostLocked, isInReview } from './publishSession.ts';
import { questions, restartQuestion } from './questions.ts';
import './composer.css';

interface ComposerFootProps extends Pick<ComposerTools, 'controller' | 'ask'> {
  /** There the last step is spoken of. Here it is only where the draft covers the talk. */
  readonly isBesideTalk?: boolean;
}

/** Saves the post and hands it to the reviewers. */
export function ComposerFoot({ controller, ask, isBesideTalk = false }: ComposerFootProps) {
  const translate = useTranslate();
  const state = useController(controller);
  const { session, phase, busy, error } = state;
  const foot = useRef<HTMLElement>(null);
  // In a narrow window it stands at the end.
  useEffect(() => {
    if (error && !isBesideTalk) foot.current?.scrollIntoView({ block: 'nearest' });
  }, [error, isBesideTalk]);
  const isStuck = error !== '' && phase !== 'ready' && !isBesideTalk;
  useEffect(() => {
    // The button that was pressed stays locked. The way on stands here.
    if (isStuck) focusWhenIdle(foot.current);
  }, [isStuck]);
  // What was written since the check is judged before it goes to its review.
  const isRed = isBlocked(readinessIn(state)) && !controller.isEdited();
  const isWaiting = isInReview(session);
  const isLocked = isCommunityPostLocked(session);
  return (
    <footer ref={foot} className="tv-actionbar" aria-busy={busy !== ''} tabIndex={-1}>
      <div className={`tv-stack ${isLocked ? 'post-standing' : ''}`}>
        <div className={`tv-stack post-news ${isBesideTalk ? 'is-beside-talk' : ''}`}>
          <ComposerFeedback controller={controller} ask={ask} />
        </div>
        <small className={isRed && !isLocked ? 'tv-error' : 'tv-muted'}>{translate(statusText())}</small>
      </div>
      {!isWaiting && (!isBesideTalk || isLocked) && (
        <CommandButton
          look="is-quiet"
          text="重新发起发布"
          disabled={busy !== ''}
          track={`${track}.restart.2`}
          onPress={() => ask(restartQuestion(state))}
        />
      )}
      {isWaiting && (
        <CommandButton
          text="撤回审核"
          disabled={phase !== 'ready' || busy !== ''}
          track={`${track}.setConfirm.3`}
          onPress={() => ask(questions.withdraw)}
        />
      )}
      {!isLocked && (
        <>
          <CommandButton text="保存草稿" disabled={!isOpen(state)} track={`${track}.button.11`} onPress={controller.save} />
          <CommandButton
            look="is-primary"
            text="提交审核"
            disabled={!isOpen(state) || isRed}
            track={`${track}.setConfirm.4`}
            onPress={() => ask(questions.submit)}
          />
        </>
      )}
    </footer>
  );

  function statusText(): string {
    // How it stands is said at the top.
    if (isLocked) return isWaiting ? '撤回后可重新发起。' : '';
    return isRed ? '存在审核红灯阻塞项（如站外联系方式或违规承诺），请先调整后再提交审核。' : '保存草稿后可继续编辑；提交后等待人工审核。';
  }
}
