import type { ServiceInputField } from '#web/features/agents/serviceListing.ts';
import { CheckField } from '#web/shared/ui/CheckField.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { SelectField } from '#web/shared/ui/SelectField.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { inputTypes } from './integrationLabels.ts';

const code = 'features/agent-integration/IntegrationPages';

interface ServiceFieldEditorProps {
  readonly field: ServiceInputField;
  readonly mayRemove: boolean;
  readonly onEdit: (changes: Partial<ServiceInputField>) => void;
  readonly onRemove: () => void;
}

/** One thing that a buyer is asked for, and under which name the platform takes it. */
export function ServiceFieldEditor({ field, mayRemove, onEdit, onRemove }: ServiceFieldEditorProps) {
  return (
    <li className="service-field">
      <div className="tv-pair">
        <TextField
          title="显示名称"
          required
          maxLength={64}
          value={field.label}
          track={`${code}.fieldLabel`}
          onChange={(label) => onEdit({ label })}
        />
        <TextField
          title="外部字段名"
          required
          maxLength={64}
          pattern="[A-Za-z_][A-Za-z0-9_]{0,63}"
          value={field.name}
          track={`${code}.fieldName`}
          onChange={(name) => onEdit({ name })}
        />
        <SelectField
          title="类型"
          options={inputTypes}
          value={field.type}
          track={`${code}.fieldType`}
          onChange={(type) => onEdit({ type })}
        />
      </div>
      {field.type === 'enum' && (
        <TextField
          title="枚举选项"
          required
          placeholder="用英文逗号分隔"
          value={field.options.join(',')}
          track={`${code}.fieldOptions`}
          onChange={(typed) => onEdit({ options: typed.split(',') })}
        />
      )}
      <div className="tv-buttons">
        <CheckField label="必填" checked={field.required} track={`${code}.fieldRequired`} onChange={(required) => onEdit({ required })} />
        <CommandButton
          look="is-small is-quiet"
          text="移除此字段"
          subject={field.label}
          disabled={!mayRemove}
          track={`${code}.removeField`}
          onPress={onRemove}
        />
      </div>
    </li>
  );
}
