import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { ActionButton } from './ActionButton.tsx';
import { type CaseViewProps, isIdle } from './caseController.ts';
import { type SimulationAction, simulationActionLabels } from './workflowActions.ts';
import { isRepair } from './workflowFields.ts';
import { isSimulated } from './workflowStatus.ts';

const actions = Object.entries(simulationActionLabels) as [SimulationAction, string][];

/** What the one input asks for, by the first action that is allowed. */
const inputLabels = { sim_dispatch: '模拟维修员编号', sim_invite: '受邀参与者编号', sim_deliver: '交付说明' };

/** Plays what the host and the other people would do. */
export function Simulation({ controller, shown }: CaseViewProps) {
  const translate = useTranslate();
  const state = useController(controller);
  const isAllowed = ([action]: readonly [string, string]) => shown.allowedActions.includes(action);
  if (!isSimulated(shown) || !actions.some(isAllowed)) return null;
  const inputLabel = Object.entries(inputLabels).find(isAllowed)?.[1];
  return (
    <Panel title={isRepair(shown.packId) ? '模拟工单派工' : '模拟履约操作'} aria-label={translate('模拟操作')}>
      {inputLabel && (
        <label className="tv-field">
          <span className="tv-label">{translate(inputLabel)}</span>
          <input
            className="tv-input"
            maxLength={500}
            value={state.inputs.simulationInput}
            disabled={!isIdle(state)}
            data-track="features/task-publish/PortableWorkflowPage.input.2"
            onChange={({ target }) => controller.type({ simulationInput: target.value })}
          />
        </label>
      )}
      <div className="tv-buttons">
        {actions.map(([action, label]) => (
          <ActionButton key={action} controller={controller} shown={shown} action={action} label={label} track="send.2" />
        ))}
      </div>
    </Panel>
  );
}
