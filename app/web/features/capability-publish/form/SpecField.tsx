import { useState } from 'react';
import { entriesIn, tagSeparators } from '#web/features/capability-publish/capabilityForm.ts';
import { isEqual } from '#web/shared/commands/mergeEdits.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { MoneyInput } from '#web/shared/ui/MoneyInput.tsx';
import type { FieldSpec } from './formFields.ts';

interface SpecFieldProps<Fields> {
  readonly spec: FieldSpec<Fields>;
  readonly fields: Fields;
  /** What is wrong with what stands there. */
  readonly fault: string | undefined;
  readonly onEdit: (fields: Partial<Fields>) => void;
}

/** A field of the form, with the control that its kind needs. */
export function SpecField<Fields>({ spec, fields, fault, onEdit }: SpecFieldProps<Fields>) {
  const translate = useTranslate();
  const { name, label, placeholder = '', isRequired } = spec;
  const value = fields[name];
  // A number that is still being written is not wrong yet.
  const [isTyping, setTyping] = useState(false);
  const error = isTyping ? undefined : fault;
  const change = (changed: unknown) => onEdit({ [name]: changed } as Partial<Fields>);
  const input = {
    value: String(value),
    placeholder: translate(placeholder),
    'data-track': `features/capability-publish/CapabilityPublishWorkspace.${name}`,
  };
  const number = { ...input, 'aria-invalid': error !== undefined, onFocus: () => setTyping(true), onBlur: () => setTyping(false) };
  const onChange = ({ target }: { readonly target: { readonly value: string } }) => change(target.value);
  return (
    <FormField title={label} required={isRequired} error={error}>
      {spec.control === 'line' && <input {...input} className="tv-input" onChange={onChange} />}
      {spec.control === 'text' && <textarea {...input} className="tv-input" rows={spec.rows} onChange={onChange} />}
      {spec.control === 'money' && <MoneyInput {...number} placeholder="输入金额" onChange={change} />}
      {spec.control === 'count' && (
        <span className="tv-affix">
          <input {...number} inputMode="numeric" autoComplete="off" onChange={onChange} />
          <span aria-hidden>{translate(spec.unit)}</span>
        </span>
      )}
      {spec.control === 'list' && (
        <ListInput {...input} entries={value as readonly string[]} isTags={spec.isTags === true} onChange={change} />
      )}
      {spec.control === 'choice' && (
        <select
          {...input}
          className="tv-select tv-input"
          onChange={({ target }) => change(spec.choices.find(([code]) => String(code) === target.value)?.[0] ?? value)}
        >
          {!spec.choices.some(([code]) => code === value) && <option value={String(value)}>{String(value)}</option>}
          {spec.choices.map(([code, text]) => (
            <option key={code} value={String(code)}>
              {translate(text)}
            </option>
          ))}
        </select>
      )}
    </FormField>
  );
}

interface ListInputProps {
  readonly entries: readonly string[];
  readonly isTags: boolean;
  readonly placeholder: string;
  readonly 'data-track': string;
  readonly onChange: (entries: readonly string[]) => void;
}

/** A list as text. What is being typed stays as it is, with a blank line or a comma at its end, until the field is left. */
function ListInput({ entries, isTags, placeholder, onChange, 'data-track': track }: ListInputProps) {
  const [typed, setTyped] = useState('');
  const split = (text: string) => entriesIn(text, isTags ? tagSeparators : undefined);
  const input = {
    className: 'tv-input',
    placeholder,
    value: isEqual(split(typed), entries) && typed ? typed : entries.join(isTags ? '，' : '\n'),
    'data-track': track,
    onBlur: () => setTyped(''),
    onChange: ({ target }: { readonly target: { readonly value: string } }) => {
      setTyped(target.value);
      onChange(split(target.value));
    },
  };
  return isTags ? <input {...input} /> : <textarea {...input} rows={3} />;
}
