import { useState } from 'react';
import { useNavigate } from 'react-router';
import type { OwnerDraftStage } from '#web/features/task-lifecycle/taskRules.ts';
import { taskPublishEntryState } from '#web/features/task-publish/publishEntry.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useIsMounted } from '#web/shared/async/useIsMounted.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { createPublishCommandJournal } from './publishCommands.ts';

interface OwnerDraftPanelProps {
  readonly taskId: BusinessId;
  readonly stage: OwnerDraftStage;
  readonly internalProject: boolean;
  /** The reward is in escrow: only the wording was changed. */
  readonly isPaid: boolean;
  readonly rejectReason?: string;
}

interface StageTexts {
  readonly title: string;
  readonly text: string;
  /** There is nothing to do while the task is under review. */
  readonly action?: string;
}

const unsent: StageTexts = {
  title: '这条任务还没提交',
  text: '内容已经存下来了，回发布页把它提交送审。',
  action: '回发布页继续',
};
const stages: Readonly<Record<OwnerDraftStage, StageTexts>> = {
  rejected: { title: '发布审核未通过', text: '按审核意见修改后重新提交审核即可，内容都还在。', action: '回发布页修改' },
  reviewing: {
    title: '已提交，等待平台审核',
    text: '审核期间内容不能修改。审核通过后托管报酬即可上架接单；如被驳回，会回到这里继续修改。',
  },
  draft: unsent,
};
const paidReview = '修改已提交，任务进入人工审核。审核通过后会自动回到可领取状态，托管资金不受影响。';
const unsentProject: StageTexts = { ...unsent, text: '内容已经存下来了，回发布页把它提交一下，项目群和成员邀请才会开。' };

/** How a task stands that is not public yet, and the way back to where it is written. */
export function OwnerDraftPanel({ taskId, stage, internalProject, isPaid, rejectReason }: OwnerDraftPanelProps) {
  const translate = useTranslate();
  const navigate = useNavigate();
  const isShown = useIsMounted();
  const [journal] = useState(() => createPublishCommandJournal(taskId));
  const [isOpening, setOpening] = useState(false);
  const [message, setMessage] = useState('');
  const { title, text, action } = stage === 'draft' && internalProject ? unsentProject : stages[stage];

  async function open() {
    setOpening(true);
    setMessage('');
    const result = await journal.resumeSession();
    setOpening(false);
    if (!isShown.current) return;
    if (result?.status === 'done') navigate('/tasks/publish/chat', { state: taskPublishEntryState(currentUserId() ?? '', result.shown) });
    else if (result) setMessage(result.message);
  }

  return (
    <Panel heading="h3" title={title}>
      <p>{translate(stage === 'reviewing' && isPaid ? paidReview : text)}</p>
      {stage === 'rejected' && rejectReason && <Notice tone="warning" text={`${translate('驳回原因：')}${rejectReason}`} />}
      <Notice tone="error" text={translate(message)} />
      {action && (
        <div className="tv-buttons">
          <CommandButton
            look="is-primary"
            text={isOpening ? '正在打开…' : action}
            disabled={isOpening}
            track="features/catalog/OwnerDraftPanel.resume"
            onPress={open}
          />
        </div>
      )}
    </Panel>
  );
}
