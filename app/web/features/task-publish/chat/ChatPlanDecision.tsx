import { AiPublishChoice } from '#web/features/ai-publish/AiPublishChoice.tsx';
import { TalkMessage } from '#web/features/ai-publish/TalkMessage.tsx';
import type { PartKind } from '#web/features/task-publish/partWrites.ts';
import { type PublishSession, planTextOf, type SolutionPlan } from '#web/features/task-publish/publishRecords.ts';
import { partStateOf } from '#web/features/task-publish/taskControllerState.ts';
import type { TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { useChatLock } from '#web/features/task-publish/useChatLock.ts';
import { confirmOverwrite } from '#web/shared/commands/confirmOverwrite.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { ChatNodeEditor } from './ChatNodeEditor.tsx';
import { nodeLine } from './chatTerms.ts';
import { chatViewOf } from './chatView.ts';
import { PlanText } from './PlanText.tsx';
import type { ChatCardProps } from './taskChatController.ts';

interface ChatPlanDecisionProps extends ChatCardProps {
  readonly draft: TaskPublishDraft;
  readonly session: PublishSession;
  readonly isConfirmed: boolean;
}

const track = 'features/task-publish/TaskChatDecisions';
const deliveryQuestion = '这项任务怎样交付？';
const outdatedText = '账号方案已在其他页面更新；本机正文保留，请核对后保存，或采用账号方案。';

const prompts = {
  open: '确认方案后，可选择整单交付或拆分节点。',
  confirmed: '方案已确认，你仍可以修改。',
  outdated: '根据最新需求调整方案。',
};

function standingOf(plan: SolutionPlan | undefined, isConfirmed: boolean): keyof typeof prompts {
  if (isConfirmed) return 'confirmed';
  // The account may still call a plan confirmed that was so for what the task no longer is.
  return ['revision_requested', 'confirmed'].includes(plan?.humanConfirmationStatus ?? '') ? 'outdated' : 'open';
}

/** Has the plan checked, changed and confirmed, and then asks how the task is delivered. */
export function ChatPlanDecision({ chat, draft, session, isConfirmed, onLock }: ChatPlanDecisionProps) {
  const translate = useTranslate();
  const { sessionId, taskId, publishRevision: revision, solutionPlan } = session;
  const plan = solutionPlan?.planMarkdown ?? '';
  /** The plan while it is being changed, in any window. */
  const { base, edited: text } = draft.unsavedPlan ?? {};
  const setText = (edited?: string) => chat.decide({ unsavedPlan: edited === undefined ? undefined : { base: base ?? plan, edited } });
  const isEditing = text !== undefined;
  const standing = standingOf(solutionPlan, isConfirmed);
  const isSplitting = isConfirmed && draft.chatNodePlan === plan;

  const { active = session, phase, busy, error } = partStateOf(useController(chat.controller), 'plan', draft);
  const isOutdated = isEditing && !busy && ![base, text].includes(planTextOf(active));
  // The nodes have a lock of their own.
  useChatLock(isEditing, isSplitting && !isEditing ? undefined : onLock);

  const typed = { planMarkdown: text ?? plan };
  const readAgain = () => chat.readPart('plan', phase);
  const adopt = () => chat.adopt('plan', typed);
  const write = (kind: PartKind, answer: string) => chat.writePart(kind, typed, answer);

  const change = { id: 'edit-plan', label: '修改方案', select: () => setText(plan) };
  const renewal = chatViewOf(session).isReady
    ? [{ id: 'generate', label: '按当前需求重新生成方案', isMain: standing === 'outdated', select: chat.generatePlan }]
    : [];
  const confirmation =
    standing === 'open' && phase === 'ready'
      ? [{ id: 'confirm-plan', label: '确认这份方案', isMain: true, select: () => write('confirmPlan', '确认当前任务方案。') }]
      : [];
  // What leads on stands last.
  const choices = standing === 'outdated' ? [change, ...renewal] : [...renewal, change, ...confirmation];

  const chooseDelivery = (delivery: 'whole' | 'nodes', answer: string, question: string) =>
    chat.decide({ chatReview: { delivery, revision, sessionId, taskId } }, answer, question);

  return (
    <>
      <TalkMessage assistant="任务管家">
        <section className="tv-panels">
          <div className="tv-panel">
            <header className="tv-panel-head">
              <h2>{translate(isConfirmed ? '已确认的任务方案' : '请核对这份任务方案')}</h2>
              <span>
                {(text ?? plan).length} {translate('字')}
              </span>
            </header>
            {isEditing ? (
              <textarea
                className="tv-input"
                rows={6}
                aria-label={translate('方案正文')}
                value={text}
                data-track={`${track}.textarea`}
                onChange={(event) => setText(event.target.value)}
              />
            ) : (
              <PlanText text={plan} />
            )}
            {standing === 'outdated' && <p className="tv-hint">{translate('需求已变化，请修改方案或按当前需求重新生成。')}</p>}
            <Notice tone={error ? 'error' : 'warning'} text={translate(error || (isOutdated ? outdatedText : ''))}>
              <div className="tv-buttons">
                <CommandButton look="is-small" text="核对账号版本" disabled={busy} track={`${track}.button.2`} onPress={readAgain} />
                {(phase === 'conflict' || isOutdated) && (
                  <CommandButton look="is-small" text="采用账号方案" disabled={busy} track={`${track}.button.3`} onPress={adopt} />
                )}
              </div>
            </Notice>
          </div>
          <div className="tv-panel tv-formfoot">
            {isEditing ? (
              <div className="tv-buttons">
                <CommandButton text="取消修改" disabled={busy} track={`${track}.setEditing`} onPress={() => setText()} />
                <CommandButton
                  look="is-primary"
                  text="保存修改"
                  disabled={busy || phase !== 'ready' || !text.trim()}
                  track={`${track}.button`}
                  onPress={async () => (await confirmOverwrite(isOutdated)) && write('savePlan', '采用修改后的方案正文。')}
                />
              </div>
            ) : (
              <AiPublishChoice
                look="decision"
                version={revision}
                disabled={busy || isSplitting}
                prompt={prompts[standing]}
                choices={choices}
              />
            )}
          </div>
        </section>
      </TalkMessage>
      {isConfirmed && !isEditing && !isSplitting && (
        <TalkMessage assistant="任务管家">
          <section className="tv-panels">
            <div className="tv-panel">
              <AiPublishChoice
                look="roads"
                version={revision}
                prompt={deliveryQuestion}
                choices={[
                  { id: 'whole', label: '整单交付', select: () => chooseDelivery('whole', '按整单交付。', deliveryQuestion) },
                  {
                    id: 'nodes',
                    label: draft.nodes.length > 0 ? '核对已有节点' : '拆分任务节点',
                    select: () => chat.decide({ chatNodePlan: plan }),
                  },
                ]}
              />
            </div>
          </section>
        </TalkMessage>
      )}
      {isSplitting && !isEditing && (
        <ChatNodeEditor
          chat={chat}
          draft={draft}
          session={session}
          onLock={onLock}
          onClose={() => chat.decide({ chatNodePlan: undefined })}
          onProceed={() => chooseDelivery('nodes', `采用这 ${draft.nodes.length} 个节点。`, draft.nodes.map(nodeLine).join('\n'))}
        />
      )}
    </>
  );
}
