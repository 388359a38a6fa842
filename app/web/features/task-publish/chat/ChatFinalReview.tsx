import { useEffect, useState } from 'react';
import { Link } from 'react-router';
import { AiPublishChoice } from '#web/features/ai-publish/AiPublishChoice.tsx';
import { AiConversationReply } from '#web/features/ai-publish/AiPublishMessages.tsx';
import { TalkMessage } from '#web/features/ai-publish/TalkMessage.tsx';
import { isDeliveryDays } from '#web/features/task-publish/nodes/deliveryDays.ts';
import { postReviewStatus } from '#web/features/task-publish/publishTask.ts';
import { InviteCandidatePicker } from '#web/features/task-publish/submit/InviteCandidatePicker.tsx';
import { missingInviteesText } from '#web/features/task-publish/submit/inviteList.ts';
import { type ConfirmChoices, confirmChoicesOf, useNodeConfirm } from '#web/features/task-publish/submit/nodeConfirmController.ts';
import type { ChatReview, TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { useChatLock } from '#web/features/task-publish/useChatLock.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Disclosure } from '#web/shared/ui/Disclosure.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { SelectField } from '#web/shared/ui/SelectField.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { destinationOf, destinations, nodeLine, summaryOf, termsOf } from './chatTerms.ts';
import type { ChatCardProps } from './taskChatController.ts';

interface ChatFinalReviewProps extends ChatCardProps {
  readonly draft: TaskPublishDraft;
  readonly review: ChatReview;
}

const track = 'features/task-publish/TaskChatDecisions';

/** The last look before the task goes to its review, or begins among friends. Afterwards it tells what became of it. */
export function ChatFinalReview({ chat, draft, review, onLock }: ChatFinalReviewProps) {
  const translate = useTranslate();
  const confirmation = useNodeConfirm({ draft, beforeConfirm: chat.keepRecoveryCopy });
  const { phase, busy, active, detail, error, notice, read, recover } = confirmation;
  const isCurrent = phase === 'ready' && !busy && active?.publishRevision === review.revision;
  useChatLock(busy || phase === 'unknown' || phase === 'complete', onLock);

  /** Another window may be submitting the task just now, which this one could not tell from a submission that was in vain. */
  const [isOwn, setOwn] = useState(review.attempted === true);
  // The task may still be submitted: what was sent from here has had no effect.
  const isFree = isOwn && isCurrent && review.attempted === true && notice === '';
  useEffect(() => {
    if (isFree) void chat.reopen();
  }, [isFree, chat]);

  const reviewed = detail && postReviewStatus(detail);
  if (phase === 'complete' || reviewed) {
    const title = reviewed?.title ?? (draft.taskMode === 'private_project' ? '内部项目已创建' : '任务已提交审核');
    return (
      <TalkMessage assistant="任务管家">
        <section className="tv-panels">
          <div className="tv-panel">
            <header className="tv-panel-head">
              <h2>{translate(title)}</h2>
            </header>
            <p role="status">{translate(reviewed?.notice ?? notice)}</p>
            <Notice tone="error" text={translate(error)} />
          </div>
          <div className="tv-panel tv-formfoot">
            <div className="tv-buttons">
              <CommandButton text="刷新任务状态" disabled={busy} track={`${track}.button.8`} onPress={read} />
              <Link className="tv-button is-primary" to={`/tasks/${encodeURIComponent(review.taskId)}`} data-track={`${track}.Link`}>
                {translate(reviewed?.action ?? '查看任务详情')}
              </Link>
            </div>
          </div>
        </section>
      </TalkMessage>
    );
  }

  const destination = destinationOf(draft);
  const terms = termsOf(draft, review);
  const areDaysWrong = terms.deliveryDays !== undefined && !isDeliveryDays(terms.deliveryDays);
  const { inviteUserIds = '' } = draft;
  const missing = missingInviteesText(draft);
  const rejected = active?.latestReview?.reviewStatus === 3 ? active.latestReview : undefined;

  function submit() {
    const { confirmed } = destinations[destination];
    const delivery = review.delivery === 'whole' ? 'whole' : 'nodes';
    const choices: ConfirmChoices = { ...confirmChoicesOf(draft), delivery, expectedRevision: review.revision };
    return confirmation.confirm(draft, choices, () => {
      setOwn(true);
      chat.decide({ chatReview: { ...review, attempted: true } }, confirmed, summaryOf(draft, review));
    });
  }

  async function checkSubmission() {
    // What can't be read off the task may be sent again, once the user says so.
    if (!(await read()) && phase === 'unknown') await recover();
  }

  return (
    <TalkMessage assistant="任务管家">
      <section className="tv-panels">
        <div className="tv-panel">
          <header className="tv-panel-head">
            <h2>{translate('核对本次发布')}</h2>
          </header>
          <p className="tv-hint">{[draft.title, terms.reward, terms.delivery].filter(Boolean).join(' · ')}</p>
          <fieldset className="chat-terms" disabled={!isCurrent} aria-label={translate('发布设置')}>
            <div className="tv-pair">
              <SelectField
                title="发布去向"
                value={destination}
                track={`${track}.select.2`}
                options={Object.entries(destinations).map(([value, { label }]) => [value, label] as const)}
                onChange={(value) => chat.decide(Object.entries(destinations).find(([name]) => name === value)?.[1].draft ?? {})}
              />
              {destination !== 'internal' && (
                <SelectField
                  title="返工次数上限"
                  value={terms.revisionLimit}
                  track={`${track}.select.3`}
                  options={['0', '1', '2', '3', '4', '5'].map((times) => [times, times] as const)}
                  onChange={(revisionLimit) => chat.decide({ revisionLimit })}
                />
              )}
              {terms.deliveryDays !== undefined && (
                <TextField
                  title="领取后交付天数"
                  inputMode="numeric"
                  value={terms.deliveryDays}
                  {...(areDaysWrong && { hint: '请输入 1–365 的整数天数。' })}
                  aria-invalid={areDaysWrong}
                  track={`${track}.input.7`}
                  onChange={(wholeDeliveryDays) => chat.decide({ wholeDeliveryDays })}
                />
              )}
            </div>
            {destination !== 'public' && (
              <InviteCandidatePicker
                taskId={review.taskId}
                value={inviteUserIds}
                disabled={!isCurrent}
                onChange={(invited) => chat.decide({ inviteUserIds: invited })}
              />
            )}
          </fieldset>
          <Disclosure title="查看已确认的交付内容">
            <div>
              <AiConversationReply text={draft.planMarkdown} />
              {review.delivery === 'nodes' &&
                draft.nodes.map((node) => (
                  <p key={node.id}>
                    {nodeLine(node)} {node.acceptanceCriteria}
                  </p>
                ))}
            </div>
          </Disclosure>
          {rejected && <Notice tone="warning" text={`${translate('退回原因：')}${rejected.rejectReason}`} />}
          {missing && <Notice tone="warning" text={translate('请选择至少一位受邀好友。')} />}
          <Notice tone="info" text={translate(notice)} />
          <Notice tone="error" text={translate(error)} />
          {phase === 'ready' && !busy && !isCurrent && <Notice tone="error" text={translate('账号草稿版本已变化，请返回本对话核对。')} />}
        </div>
        <div className="tv-panel tv-formfoot">
          <AiPublishChoice
            look="decision"
            version={review.revision}
            disabled={!isCurrent || isFree || areDaysWrong}
            prompt={destinations[destination].prompt}
            choices={missing ? [] : [{ id: 'submit', label: destinations[destination].submit, isMain: true, select: submit }]}
          >
            {(phase === 'unknown' || phase === 'error' || phase === 'conflict') && (
              <CommandButton text="核对原提交结果" disabled={busy} track={`${track}.button.9`} onPress={checkSubmission} />
            )}
            {!busy && !isFree && phase !== 'unknown' && (
              <CommandButton text="返回对话修改" track={`${track}.onBack`} onPress={chat.backToTalk} />
            )}
          </AiPublishChoice>
        </div>
      </section>
    </TalkMessage>
  );
}
