import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { ButtonWithQuestion } from './ButtonWithQuestion.tsx';
import { type CaseViewProps, isIdle } from './caseController.ts';
import { WorkflowDisclosure } from './WorkflowDisclosure.tsx';
import { editableFields, fieldChoices, fieldLabel, mainField, typedValue } from './workflowFields.ts';

const track = 'features/task-publish/PortableWorkflowPage';

/** Changes one field of the case at a time. */
export function FieldEditor({ controller, shown }: CaseViewProps) {
  const translate = useTranslate();
  const state = useController(controller);
  const canEdit = shown.allowedActions.includes('edit');
  if (!canEdit && !shown.allowedActions.includes('handoff_resolve')) return null;

  const disabled = !isIdle(state);
  const { fieldValue } = state.inputs;
  const key = state.inputs.fieldKey || mainField(shown.packId);
  const choices = fieldChoices(key);
  return (
    <WorkflowDisclosure title={translate('修改字段')} startsOpen={fieldValue !== ''}>
      <div className="tv-stack">
        <div className="tv-pair">
          <label className="tv-field">
            <span className="tv-label">{translate('字段')}</span>
            <select
              className="tv-select"
              value={key}
              disabled={disabled}
              data-track={`${track}.select.2`}
              onChange={({ target }) => controller.type({ fieldKey: target.value, fieldValue: '' })}
            >
              {editableFields(shown.packId).map((field) => (
                <option key={field} value={field}>
                  {translate(fieldLabel(field))}
                </option>
              ))}
            </select>
          </label>
          <CommandButton
            look="workflow-beside-field"
            text="填入当前值"
            disabled={disabled}
            track={`${track}.setEdit`}
            onPress={() => controller.type({ fieldValue: typedValue(shown.fields, key) })}
          />
        </div>
        {key === 'nodes' && <p className="tv-hint">{translate(nodesHint)}</p>}
        {choices ? (
          <select
            className="tv-select"
            aria-label={translate('新字段值')}
            value={fieldValue}
            disabled={disabled}
            data-track={`${track}.select.3`}
            onChange={({ target }) => controller.type({ fieldValue: target.value })}
          >
            <option value="">{translate('请选择')}</option>
            {Object.entries(choices).map(([value, name]) => (
              <option key={value} value={value}>
                {translate(name)}
              </option>
            ))}
          </select>
        ) : (
          <textarea
            className="tv-input"
            aria-label={translate('新字段值')}
            placeholder={key === 'invitees' ? translate('受邀用户编号，以逗号分隔') : undefined}
            value={fieldValue}
            disabled={disabled}
            data-track={`${track}.textarea.2`}
            onChange={({ target }) => controller.type({ fieldValue: target.value })}
          />
        )}
        {canEdit && (
          <div className="tv-buttons">
            <CommandButton
              look="is-soft"
              text="保存修改"
              disabled={disabled || !fieldValue.trim()}
              track={`${track}.saveField`}
              onPress={() => controller.saveField('edit')}
            />
            {Object.hasOwn(shown.fields, key) && (
              <ButtonWithQuestion
                controller={controller}
                label="清空此字段"
                track="setDialog"
                title={`${translate('清空')}${translate(fieldLabel(key))}`}
                text={translate('清空后会重新校验草稿，已有确认将失效。')}
                confirmText="确认清空"
                onConfirm={() => controller.saveField('edit', { clears: true })}
              />
            )}
          </div>
        )}
      </div>
    </WorkflowDisclosure>
  );
}

const nodesHint =
  '使用 JSON 数组，逐节点填写 seq、nodeTitle、nodeType、expectedOutput、allocatedAmount，以及适用的 deliveryDays 或 timeRequirement。空数组表示整单。';
