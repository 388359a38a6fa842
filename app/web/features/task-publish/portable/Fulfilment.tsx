import { Link } from 'react-router';
import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { type Fact, Facts } from '#web/shared/ui/Facts.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { ActionButton } from './ActionButton.tsx';
import { CaseRow } from './CaseRow.tsx';
import { type CaseViewProps, isIdle } from './caseController.ts';
import { WorkflowDisclosure } from './WorkflowDisclosure.tsx';
import { type LifecycleAction, lifecycleActionLabels } from './workflowActions.ts';
import { isRepair } from './workflowFields.ts';
import { hostTaskId, lifecycleLines } from './workflowStatus.ts';

const track = 'features/task-publish/PortableWorkflowPage';
const repairLabels = { ...lifecycleActionLabels, observe: '读取工单进度' };

/** The numbers of receipts. */
const isProof = ({ label }: Fact) => ['派工回执编号', '观察依据', '验收凭证'].includes(label);

/** Follows a submitted case until the work is done. */
export function Fulfilment({ controller, shown }: CaseViewProps) {
  const translate = useTranslate();
  const state = useController(controller);
  if (shown.phase !== 'submitted') return null;
  const { packId, lifecycle, allowedActions } = shown;
  const title = translate(isRepair(packId) ? '工单进度' : '履约跟进');
  const actions = Object.entries(isRepair(packId) ? repairLabels : lifecycleActionLabels) as [LifecycleAction, string][];
  const canFinish = allowedActions.includes('finish_handoff');
  const taskId = hostTaskId(shown);
  const lines = lifecycleLines(lifecycle, packId);
  return (
    <Panel title={title} aria-label={title}>
      <Facts items={lines.filter((line) => !isProof(line))} />
      <ProofDetails items={lines.filter(isProof)} track={`${track}.proof`} />
      {isRepair(packId) && lifecycle?.completionReceipt !== undefined && (
        <WorkflowDisclosure title={translate('派工回执')}>
          <CaseRow row={recordOrEmpty(lifecycle.completionReceipt)} />
        </WorkflowDisclosure>
      )}
      {taskId && (
        <Link className="tv-button is-soft" to={`/tasks/${taskId}`} data-track={`${track}.Link`}>
          {translate('进入任务详情')}
        </Link>
      )}
      {(canFinish || allowedActions.includes('open_handoff')) && (
        <label className="tv-field">
          <span className="tv-label">{translate(canFinish ? '处理结果' : '交接原因')}</span>
          <textarea
            className="tv-input"
            maxLength={500}
            value={state.inputs.handoffText}
            disabled={!isIdle(state)}
            data-track={`${track}.textarea.3`}
            onChange={({ target }) => controller.type({ handoffText: target.value })}
          />
        </label>
      )}
      <div className="tv-buttons">
        {actions.map(([action, label]) => (
          <ActionButton key={action} controller={controller} shown={shown} action={action} label={label} track="send.3" />
        ))}
      </div>
    </Panel>
  );
}
