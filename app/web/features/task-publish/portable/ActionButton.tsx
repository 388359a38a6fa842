import type { RefObject } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';
import { type CaseViewProps, isIdle } from './caseController.ts';
import { payloadOf, type WorkflowAction } from './workflowActions.ts';

interface ActionButtonProps extends CaseViewProps {
  readonly action: WorkflowAction;
  readonly label: string;
  /** The end of its element code. */
  readonly track: string;
  readonly look?: string;
  readonly disabled?: boolean;
  /** Where one goes on afterwards, when not with this button. */
  readonly next?: RefObject<HTMLElement | null>;
}

/** Sends one action of the case, when the case allows it. It waits until all that the action needs is there. */
export function ActionButton({ controller, shown, action, label, track, look = '', disabled = false, next }: ActionButtonProps) {
  const translate = useTranslate();
  const state = useController(controller);
  if (!shown.allowedActions.includes(action)) return null;
  const data = payloadOf(action, shown, state.inputs);
  return (
    <button
      className={`tv-button ${look}`}
      type="button"
      disabled={disabled || !isIdle(state) || !data}
      data-track={`features/task-publish/PortableWorkflowPage.${track}`}
      onClick={({ currentTarget }) => data && controller.send(action, data).then(() => focusWhenIdle(next?.current ?? currentTarget))}
    >
      {translate(label)}
    </button>
  );
}
