import { useRef } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { ActionButton } from './ActionButton.tsx';
import { type CaseViewProps, isIdle } from './caseController.ts';
import { WorkflowDisclosure } from './WorkflowDisclosure.tsx';

const track = 'features/task-publish/PortableWorkflowPage';

/** What the service asks, and the place to tell it more. */
export function RequirementInput({ controller, shown }: CaseViewProps) {
  const translate = useTranslate();
  const state = useController(controller);
  const field = useRef<HTMLTextAreaElement>(null);
  const { message, references } = state.inputs;
  const canSend = shown.allowedActions.includes('message');
  if (!canSend && !shown.question) return null;
  return (
    <section className="tv-panel">
      {shown.question && <p className="workflow-question">{shown.question}</p>}
      {canSend && (
        <>
          <label className="tv-field">
            <span className="tv-label">{translate('补充需求')}</span>
            <textarea
              ref={field}
              className="tv-input"
              value={message}
              disabled={!isIdle(state)}
              data-track={`${track}.textarea`}
              onChange={({ target }) => controller.type({ message: target.value })}
            />
          </label>
          <WorkflowDisclosure title={translate('引用已授权资料')} startsOpen={references !== ''}>
            <input
              className="tv-input"
              aria-label={translate('资料编号')}
              placeholder={translate('填写已授权资料编号，每行或逗号分隔')}
              value={references}
              disabled={!isIdle(state)}
              data-track={`${track}.input`}
              onChange={({ target }) => controller.type({ references: target.value })}
            />
          </WorkflowDisclosure>
          <ActionButton controller={controller} shown={shown} action="message" label="发送" track="send" look="is-soft" next={field} />
        </>
      )}
    </section>
  );
}
