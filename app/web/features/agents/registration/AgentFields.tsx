import type { ReactNode } from 'react';
import type { AgentConfig } from '#web/features/agents/registry/agentConfig.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { FormField } from '#web/shared/ui/FormField.tsx';
import './registration.css';

interface AgentFieldsProps {
  readonly form: AgentConfig;
  /** An agent keeps the code under which it was registered. */
  readonly hasFixedCode: boolean;
  readonly onEdit: (field: keyof AgentConfig, value: string) => void;
}

interface FieldSpec {
  readonly title: string;
  readonly hint?: string;
  readonly maxLength?: number;
  readonly placeholder?: string;
  readonly options?: readonly (readonly [word: string, label: string])[];
}

const fields = {
  displayName: { title: '名称', maxLength: 64, placeholder: '例如 资料整理助手' },
  agentCode: {
    title: '唯一代号',
    maxLength: 64,
    placeholder: '例如 document-helper',
    hint: '3–64 位小写字母、数字、下划线或短横线，首位为字母或数字；创建后不可修改。',
  },
  codexModel: { title: 'Codex 模型', maxLength: 128, placeholder: '填写本机可用的模型名称', hint: '连接执行器后才能确认模型是否可用。' },
  reasoningEffort: {
    title: '推理强度',
    options: [
      ['low', '低'],
      ['medium', '中'],
      ['high', '高'],
      ['xhigh', '很高'],
    ],
  },
  sandboxMode: {
    title: '工作区权限',
    options: [
      ['read-only', '只读'],
      ['workspace-write', '可写工作区'],
    ],
  },
  declaredAuthMode: {
    title: '电脑认证方式',
    hint: '未登录时会弹出登录窗口，完成后自动继续连接。',
    options: [
      ['chatgpt', 'ChatGPT 账号 / 企业访问令牌'],
      ['api_key', 'API Key'],
    ],
  },
} as const satisfies Partial<Record<keyof AgentConfig, FieldSpec>>;

const longestIntroduction = 1_000;

/** What the owner of an agent decides about it. */
export function AgentFields({ form, hasFixedCode, onEdit }: AgentFieldsProps) {
  const translate = useTranslate();
  const control = (name: keyof AgentConfig, title: string) => ({
    value: form[name],
    'aria-label': translate(title),
    'data-track': `pages/AgentRegistrationPage.edit.${name}`,
    onChange: ({ target }: { readonly target: { readonly value: string } }) => onEdit(name, target.value),
  });
  const choice = (name: keyof AgentConfig, { title, options = [] }: FieldSpec): ReactNode => (
    <select className="tv-select tv-input" {...control(name, title)}>
      {options.map(([word, label]) => (
        <option key={word} value={word}>
          {translate(label)}
        </option>
      ))}
    </select>
  );
  const text = (name: keyof AgentConfig, { title, maxLength, placeholder = '' }: FieldSpec): ReactNode => (
    <input
      className="tv-input"
      required
      maxLength={maxLength}
      placeholder={translate(placeholder)}
      readOnly={name === 'agentCode' && hasFixedCode}
      {...control(name, title)}
    />
  );
  return (
    <>
      <div className="agent-fields">
        {Object.entries(fields).map(([key, spec]: [string, FieldSpec]) => {
          const name = key as keyof typeof fields;
          return (
            <FormField key={name} title={spec.title} required hint={spec.hint}>
              {spec.options ? choice(name, spec) : text(name, spec)}
            </FormField>
          );
        })}
      </div>
      <FormField title="简介（选填）" count={`${form.publicDesc.length} / ${longestIntroduction}`}>
        <textarea
          className="tv-input"
          rows={2}
          maxLength={longestIntroduction}
          placeholder={translate('描述擅长的工作，例如整理资料、输出结构化结果…')}
          {...control('publicDesc', '简介')}
        />
      </FormField>
    </>
  );
}
