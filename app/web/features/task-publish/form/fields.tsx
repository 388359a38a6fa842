import type { ComponentProps, ReactNode } from 'react';
import { type Fault, faultOf } from '#web/features/task-publish/faults.ts';
import {
  applySkipToggle,
  isFieldSkipped,
  type SkippableSection,
  type TaskPublishDraft,
  taskDifficultyLabel,
} from '#web/features/task-publish/taskDraft.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Disclosure } from '#web/shared/ui/Disclosure.tsx';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { MoneyInput } from '#web/shared/ui/MoneyInput.tsx';
import { SelectField } from '#web/shared/ui/SelectField.tsx';

/** What each piece of the form works on. */
export interface DraftFieldsProps {
  readonly draft: TaskPublishDraft;
  readonly edit: (changes: Partial<TaskPublishDraft>) => void;
  /** What has to be mended. */
  readonly errors?: readonly Fault[];
}

const texts = {
  title: { title: '任务名称', max: 120 },
  goal: { title: '任务目标', max: 1000, rows: 5 },
  criteria: { title: '验收标准', max: 2000, rows: 5 },
  publicRemark: { title: '公开备注', max: 500, rows: 2 },
  privateRemark: { title: '私密备注', max: 500, rows: 2 },
} as const satisfies Partial<Record<keyof TaskPublishDraft, { title: string; max: number; rows?: number }>>;

interface TaskTextProps extends DraftFieldsProps {
  readonly name: keyof typeof texts;
  readonly required?: boolean;
  readonly placeholder?: string;
  readonly hint?: string;
  readonly counted?: boolean;
  readonly track: string;
}

/** One of the texts that say what the task is. */
export function TaskText({ name, draft, edit, errors = [], counted, track, ...look }: TaskTextProps) {
  const { title, max, ...size } = texts[name];
  const value = draft[name];
  return (
    <WrittenField
      {...look}
      {...size}
      title={title}
      value={value}
      max={max}
      count={counted ? `${value.length}/${max}` : undefined}
      error={faultOf(errors, name)}
      track={track}
      onChange={(typed) => edit({ [name]: typed })}
    />
  );
}

interface WrittenFieldProps extends Pick<ComponentProps<typeof FormField>, 'title' | 'required' | 'hint' | 'count' | 'error'> {
  /** The accessible name, where the title alone would be that of another field. */
  readonly label?: string;
  readonly value: string;
  readonly max?: number | undefined;
  /** For several lines. */
  readonly rows?: number;
  readonly placeholder?: string;
  /** The end of its element code. */
  readonly track: string;
  readonly onChange: (typed: string) => void;
}

/** A text of the task or of one of its nodes. */
export function WrittenField({ label, value, max, rows, placeholder = '', track, onChange, ...field }: WrittenFieldProps) {
  const translate = useTranslate();
  const control = {
    className: 'tv-input',
    value,
    maxLength: max,
    placeholder: translate(placeholder),
    'aria-label': translate(label ?? field.title),
    'aria-invalid': field.error !== undefined,
    'data-track': `pages/TaskPublishPages.${track}`,
    onChange: ({ target }: { readonly target: { readonly value: string } }) => onChange(target.value),
  };
  return <FormField {...field}>{rows ? <textarea {...control} rows={rows} /> : <input {...control} />}</FormField>;
}

interface SkipCheckboxProps extends DraftFieldsProps {
  readonly section: SkippableSection;
  readonly label: string;
  /** Whether the section may be left open. One that is already can always be taken up again. */
  readonly maySkip: boolean;
}

export function SkipCheckbox({ section, label, maySkip, draft, edit }: SkipCheckboxProps) {
  const translate = useTranslate();
  const isSkipped = isFieldSkipped(draft, section);
  return (
    <label className="tv-check">
      <input
        type="checkbox"
        checked={isSkipped}
        disabled={!maySkip && !isSkipped}
        data-track="pages/TaskPublishPages.input"
        onChange={({ target }) => edit(applySkipToggle(draft, section, target.checked))}
      />
      <span>{translate(label)}</span>
    </label>
  );
}

export function BudgetField({ draft, edit, errors = [], children }: DraftFieldsProps & { readonly children?: ReactNode }) {
  const error = faultOf(errors, 'budget');
  return (
    <FormField title="预算" required={!isFieldSkipped(draft, 'budget')} error={error} isGroup below={children}>
      <MoneyInput
        label="任务预算"
        value={draft.budget}
        aria-invalid={error !== undefined}
        data-track="pages/TaskPublishPages.input.4"
        onChange={(budget) => edit({ budget })}
      />
    </FormField>
  );
}

export function DurationField({ draft, edit, errors = [], children }: DraftFieldsProps & { readonly children?: ReactNode }) {
  const translate = useTranslate();
  const isSkipped = isFieldSkipped(draft, 'deadline');
  const error = faultOf(errors, 'durationValue');
  return (
    <FormField title="总体工期" required={!isSkipped} error={error} isGroup below={children}>
      <span className="tv-affix">
        <input
          inputMode="numeric"
          autoComplete="off"
          value={isSkipped ? '' : draft.durationValue}
          disabled={isSkipped}
          placeholder={translate(isSkipped ? '暂不确定' : '输入工期')}
          aria-label={translate('总体工期数值')}
          aria-invalid={error !== undefined}
          data-track="pages/TaskPublishPages.input.3"
          onChange={({ target }) => edit({ durationValue: target.value })}
        />
        <select
          className="tv-select is-quiet"
          value={draft.durationUnit}
          disabled={isSkipped}
          aria-label={translate('总体工期单位')}
          data-track="pages/TaskPublishPages.select"
          onChange={({ target }) => edit({ durationUnit: target.value === 'month' ? 'month' : 'day' })}
        >
          <option value="day">{translate('天')}</option>
          <option value="month">{translate('月')}</option>
        </select>
      </span>
    </FormField>
  );
}

export function DifficultyRadios({ draft, edit }: DraftFieldsProps) {
  const translate = useTranslate();
  return (
    <FormField title="任务难度" isGroup>
      <div className="tv-choice" role="radiogroup" aria-label={translate('任务难度')}>
        {['easy', 'medium', 'hard'].map((difficulty) => (
          <label key={difficulty}>
            <input
              type="radio"
              name="task-difficulty"
              checked={draft.difficulty === difficulty}
              data-track="pages/TaskPublishPages.input.2"
              onChange={() => edit({ difficulty })}
            />
            {translate(taskDifficultyLabel(difficulty))}
          </label>
        ))}
      </div>
    </FormField>
  );
}

/** Code and label of each option. */
export type FieldOptions = readonly (readonly [code: string, label: string])[];

/** Keeps a stored value selectable that the list does not know, so that it is saved back as it came. */
export function useKeepStoredOption() {
  const translate = useTranslate();
  return (value: string, options: FieldOptions): FieldOptions => {
    if (options.some(([code]) => code === value)) return options;
    return [[value, value ? translate('保留存量值：') + translate(value) : '待填写'], ...options];
  };
}

const settings = [
  {
    name: 'intensityLevel',
    title: '任务强度',
    hint: '与任务难度分别设置',
    options: [
      ['', '待填写'],
      ['light', '轻度'],
      ['medium', '中度'],
      ['heavy', '高强度'],
    ],
    track: 'select.2',
  },
  {
    name: 'priority',
    title: '优先级',
    hint: '',
    options: [
      ['', '待填写'],
      ['low', '低'],
      ['normal', '普通'],
      ['high', '高'],
      ['urgent', '紧急'],
    ],
    track: 'select.3',
  },
  {
    name: 'thinkingDepth',
    title: '思考深度',
    hint: '',
    options: [
      ['low', '低'],
      ['medium', '中'],
      ['high', '高'],
      ['manual', '人工'],
    ],
    track: 'select.4',
  },
] as const satisfies readonly { readonly name: keyof TaskPublishDraft; readonly options: FieldOptions; readonly [part: string]: unknown }[];

/** What most publishers leave as it is. */
export function AdvancedSettings({ draft, edit, maySkip }: DraftFieldsProps & Pick<SkipCheckboxProps, 'maySkip'>) {
  const translate = useTranslate();
  const optionsWith = useKeepStoredOption();
  return (
    <Disclosure title="更多设置" note={translate('任务强度、优先级与思考深度')}>
      <div className="tv-pair">
        {settings.map(({ name, title, hint, options, track }) => (
          <SelectField
            key={name}
            title={title}
            hint={hint}
            value={draft[name]}
            options={optionsWith(draft[name], options)}
            track={`pages/TaskPublishPages.${track}`}
            onChange={(value) => edit({ [name]: value })}
          />
        ))}
        <FormField title="提示词模板" hint="模板列表暂未加载，已有草稿模板信息保留">
          <select
            className="tv-select tv-input"
            value={draft.taskTemplateId}
            disabled
            aria-label={translate('提示词模板')}
            data-track="pages/TaskPublishPages.select.5"
          >
            <option value={draft.taskTemplateId}>{draft.taskTemplateName || translate('智能匹配')}</option>
          </select>
        </FormField>
      </div>
      <div className="tv-buttons">
        <SkipCheckbox section="intensity" label="暂不定任务强度" maySkip={maySkip} draft={draft} edit={edit} />
        <SkipCheckbox section="plan" label="暂不填写方案与验收内容" maySkip={maySkip} draft={draft} edit={edit} />
      </div>
    </Disclosure>
  );
}
