import { AiPublishChoice } from '#web/features/ai-publish/AiPublishChoice.tsx';
import { isBlocked } from '#web/features/ai-publish/publishGuidance.ts';
import { QuickAnswers } from '#web/features/ai-publish/QuickAnswers.tsx';
import { TalkMessage } from '#web/features/ai-publish/TalkMessage.tsx';
import type { CapabilityController } from '#web/features/capability-publish/capabilityController.ts';
import { type CapabilityMessage, guidanceOf } from '#web/features/capability-publish/capabilityRecords.ts';
import { isAdopted, isComplete, missingIn, readinessIn } from '#web/features/capability-publish/capabilityState.ts';
import { standingOf } from '#web/features/capability-publish/review/reviewStanding.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { CapabilityOfferCard } from './CapabilityOfferCard.tsx';
import { capabilityExamplePrompts, firstQuestion } from './chatPrompts.ts';

interface NextStepProps {
  readonly controller: CapabilityController;
  readonly messages: readonly CapabilityMessage[];
  /** The assistant has just spoken. */
  readonly follows: boolean;
  readonly disabled: boolean;
  readonly onPick: (words: string, immediate: boolean) => unknown;
  readonly onOpenForm: () => void;
}

const track = 'features/capability-publish/CapabilityPublishWorkspace';

/** How the talk goes on: what the assistant asks, what can be answered without typing, and the offer once it is complete. */
export function NextStep({ controller, messages, follows, disabled, onPick, onOpenForm }: NextStepProps) {
  const translate = useTranslate();
  const state = useController(controller);
  const { session, prompt } = state;
  const last = messages.at(-1);
  const question = session?.nextQuestion || firstQuestion;
  const isAsked = last?.role === 'assistant' && last.content.includes(question);
  const isBeginning = !messages.some(({ role }) => role === 'user');
  const chips = session ? guidanceOf(session).chips : [];
  const suggestions = chips.length > 0 || !last ? [] : suggestionsIn(last, missingIn(state)[0]);
  const isUnsaved = controller.isEdited();

  const parts = {
    question: !isComplete(state) && !isAsked && <p className="tv-bubble">{translate(question)}</p>,
    examples: isBeginning && (
      <AiPublishChoice
        prompt="从一个服务示例开始"
        version={session?.sessionId || 'new'}
        disabled={disabled}
        choices={capabilityExamplePrompts.map(({ id, label, prompt: words }) => ({ id, label, select: () => controller.pickWords(words) }))}
      />
    ),
    chips: chips.length > 0 && (
      // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own frame.
      <div role="group" aria-label={translate('快捷回复与补全建议')}>
        <QuickAnswers answers={chips} disabled={disabled} onlyForComposer={isUnsaved} onPick={onPick} track={`${track}.pickChip`} />
      </div>
    ),
    suggestions: suggestions.length > 0 && (
      <AiPublishChoice
        prompt="可选建议"
        version={last?.id ?? ''}
        disabled={disabled || isUnsaved || prompt.trim() !== ''}
        choices={suggestions.map(({ label, text, patch }) => ({ id: label, label, select: () => controller.sendTurn({ text, patch }) }))}
      />
    ),
    offer: isComplete(state) && <Offer controller={controller} disabled={disabled} onOpenForm={onOpenForm} />,
  };
  return Object.entries(parts)
    .filter(([, part]) => part)
    .map(([name, part], at) => (
      <TalkMessage key={name} assistant="能力助手" follows={follows || at > 0}>
        {part}
      </TalkMessage>
    ));
}

/** Names or tags that the assistant has thought of, while it is these that are missing. */
function suggestionsIn({ nameOptions, tagOptions }: CapabilityMessage, missing: string | undefined) {
  if (missing === 'capabilityName') return nameOptions.map((name) => ({ label: name, text: name, patch: { capabilityName: name } }));
  if (missing !== 'tags' || tagOptions.length < 3) return [];
  const label = tagOptions.join('、');
  return [{ label, text: `采用标签：${label}`, patch: { tags: tagOptions } }];
}

/** The offer with the decision on it: first it is adopted, then sent to the reviewers. */
function Offer({ controller, disabled, onOpenForm }: Pick<NextStepProps, 'controller' | 'disabled' | 'onOpenForm'>) {
  const translate = useTranslate();
  const state = useController(controller);
  const { form, prompt, session } = state;
  const isWriting = prompt.trim() !== '';
  const isReady = isAdopted(state);
  const submitText = standingOf(session).packageOnly ? '重新提交主服务包审核' : '确认送审';
  return (
    <CapabilityOfferCard form={form} isAdopted={isReady}>
      <p className="tv-hint">
        {translate(
          isWriting && !disabled ? '输入框里还有没发送的内容，发送或清空后可继续操作。' : '送审后由平台人工审核，通过前不会公开。',
        )}
      </p>
      <div className="tv-buttons">
        <CommandButton text="修改内容" disabled={disabled} track={`${track}.openForm.2`} onPress={onOpenForm} />
        <CommandButton
          look="is-primary"
          text={isReady ? submitText : '采用这份方案'}
          disabled={disabled || isWriting || isBlocked(readinessIn(state))}
          track={`${track}.${isReady ? 'submitCapabilityReview' : 'saveCapabilityDraft'}`}
          onPress={() => (isReady ? controller.review('submit') : controller.save(true))}
        />
      </div>
    </CapabilityOfferCard>
  );
}
