import { useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import { PublishEntryPrompt } from '#web/features/ai-publish/PublishEntryPrompt.tsx';
import { useIsLate } from '#web/shared/async/useIsLate.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { labelIn, postStatusLabels } from './labels.ts';
import { hasCommunityDraftContent, isInReview } from './publishSession.ts';
import { useCommunityPublish } from './useCommunityPublish.ts';

const longestSubject = 120;
/** Where there is nothing to ask, the answer comes before the question is drawn. */
const patienceMs = 400;

/** Asks whether to go on with the post that was begun. Where there is nothing to ask, the composer opens at once. */
export function CommunityPublishEntryDialog({ onClose }: { readonly onClose: () => void }) {
  const translate = useTranslate();
  const navigate = useNavigate();
  const controller = useCommunityPublish();
  const { session, phase, busy, error, form, prompt, sent } = useController(controller);
  const isLate = useIsLate(patienceMs);
  const [refusal, setRefusal] = useState('');
  /** The session that is left for a new one. */
  const [left, setLeft] = useState<string>();

  const isUnsaved = controller.isEdited() || prompt !== '';
  const isRead = phase === 'ready' && busy === '' && error === '';
  const isNew = left !== undefined && session !== undefined && session.sessionId !== left;
  const hasNothing = left === undefined && !isUnsaved && !(session && hasCommunityDraftContent(session));
  // Between two texts one chooses in the composer, and there it also says what became of a step whose answer was lost.
  const isUnsettled = busy === '' && (phase === 'conflict' || (sent !== undefined && error !== ''));
  const goesOn = isUnsettled || (isRead && (isNew || hasNothing));
  // What is published is done with: the next post begins.
  const isOver = isRead && left === undefined && session?.status === 'published' && !isUnsaved;

  function goOn() {
    navigate('/community/publish?mode=ai');
    onClose();
  }
  function restart() {
    if (isUnsaved) return setRefusal('还有本机未保存内容，请继续上次并保存后再重新发起。');
    if (isInReview(session)) return setRefusal('请先撤回审核再重新发起');
    setLeft(session?.sessionId ?? '');
    void controller.restart();
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them happens once.
  useEffect(() => {
    if (goesOn) goOn();
    else if (isOver) restart();
  }, [goesOn, isOver]);

  const isKnown = isRead && left === undefined;
  if (goesOn || isOver || (!isKnown && !error && !isLate)) return null;
  return (
    <PublishEntryPrompt
      phase={isKnown ? 'choice' : 'reading'}
      titles={{ reading: '继续上次，还是重新发起？' }}
      readLabel={left === undefined ? undefined : '重新读取创建结果'}
      busy={busy !== ''}
      error={error || refusal}
      subject={isKnown ? form.content.trim().slice(0, longestSubject) || translate('上次的发帖草稿') : undefined}
      explanation={isKnown ? [labelIn(postStatusLabels, session?.status ?? 'draft'), '已保存帖子和审核历史会保留。'].join(' · ') : ''}
      progress={busy}
      track="features/community-publish/CommunityPublishEntryDialog"
      onClose={onClose}
      onContinue={goOn}
      onRestart={restart}
      onRead={controller.readNow}
    />
  );
}
