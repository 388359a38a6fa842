import { TalkMessage } from '#web/features/ai-publish/TalkMessage.tsx';
import type { PublishSession } from '#web/features/task-publish/publishRecords.ts';
import { TaskSubmissionStatus } from '#web/features/task-publish/submit/TaskSubmissionStatus.tsx';
import type { TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { ChatFinalReview } from './ChatFinalReview.tsx';
import { ChatPlanDecision } from './ChatPlanDecision.tsx';
import { activeReviewOf, chatViewOf } from './chatView.ts';
import { PlanText } from './PlanText.tsx';
import type { ChatCardProps, TaskChatController } from './taskChatController.ts';

interface TaskChatDecisionsProps extends ChatCardProps {
  readonly draft: TaskPublishDraft;
  readonly session: PublishSession | undefined;
  /** The plan holds for what the task has become. */
  readonly isConfirmed: boolean;
}

/** What the publisher has to decide next: on the plan, on how the task is delivered, or on sending it to its review. */
export function TaskChatDecisions({ chat, draft, session, isConfirmed, onLock }: TaskChatDecisionsProps) {
  const review = activeReviewOf(draft);
  if (review?.delivery === 'async')
    return (
      <TalkMessage assistant="任务管家">
        <TaskSubmissionStatus
          draft={draft}
          update={chat.decide}
          beforeSubmit={chat.keepRecoveryCopy}
          chat={{ back: chat.backToTalk, lock: onLock }}
        />
      </TalkMessage>
    );
  if (review) return <ChatFinalReview chat={chat} draft={draft} review={review} onLock={onLock} />;
  if (!session?.solutionPlan?.planMarkdown) return null;
  if (!session.taskId) return <UnboundPlan session={session} chat={chat} />;
  return <ChatPlanDecision key={session.sessionId} chat={chat} draft={draft} session={session} isConfirmed={isConfirmed} onLock={onLock} />;
}

/** A plan that belongs to no task yet. */
function UnboundPlan({ session, chat }: { readonly session: PublishSession; readonly chat: TaskChatController }) {
  const { solutionPlan, publishRevision } = session;
  return (
    <TalkMessage assistant="任务管家">
      <section className="tv-panels">
        <div className="tv-panel">
          <PlanText text={solutionPlan?.planMarkdown ?? ''} />
        </div>
        <div className="tv-panel tv-formfoot">
          {chatViewOf(session).isReady && (
            <CommandButton text="按当前需求重新生成方案" track="pages/TaskPublishChat.generatePlan" onPress={chat.generatePlan} />
          )}
          <CommandButton
            look="is-primary"
            text="确认这份方案"
            disabled={!publishRevision || solutionPlan?.humanConfirmationStatus === 'revision_requested'}
            track="pages/TaskPublishChat.bindPlan"
            onPress={chat.bindPlan}
          />
        </div>
      </section>
    </TalkMessage>
  );
}
