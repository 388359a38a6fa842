import { useId } from 'react';
import type { AgentConfig } from '#web/features/agents/registry/agentConfig.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

const code = 'pages/AgentConfigFields';

interface AgentConfigFieldsProps {
  readonly form: AgentConfig;
  /** Others refer to an agent by its code once it is registered. */
  readonly isRegistered: boolean;
  readonly setField: (name: keyof AgentConfig, value: string) => void;
}

const codeRule = '3–64 位小写字母、数字、下划线或短横线，字母或数字开头';

/** The configuration of an agent that Codex runs on this computer. */
export function AgentConfigFields({ form, isRegistered, setField }: AgentConfigFieldsProps) {
  const translate = useTranslate();
  const bind = (name: keyof AgentConfig) => ({
    name,
    value: form[name],
    'data-track': `${code}.${name}`,
    onChange: ({ target }: { readonly target: { readonly value: string } }) => setField(name, target.value),
  });
  const note = useId();
  return (
    <>
      <div className="tv-pair">
        <label className="tv-field">
          <span className="tv-label">{translate('名称')}</span>
          <input className="tv-input" required maxLength={64} {...bind('displayName')} />
        </label>
        <label className="tv-field">
          <span className="tv-label">{translate('唯一代号')}</span>
          <input
            className="tv-input"
            required
            // Browsers read it by the rules that take a bare hyphen there for a range.
            pattern="[a-z0-9][a-z0-9_\-]{2,63}"
            title={translate(codeRule)}
            placeholder={translate('例如 document-helper')}
            disabled={isRegistered}
            {...bind('agentCode')}
          />
        </label>
        <label className="tv-field">
          <span className="tv-label">{translate('Codex 模型')}</span>
          <input className="tv-input" required maxLength={128} placeholder={translate('填写本机可用的模型名称')} {...bind('codexModel')} />
        </label>
        {choices.map(({ name, label, options }) => (
          <label key={name} className="tv-field">
            <span className="tv-label">{translate(label)}</span>
            <select className="tv-select" {...bind(name)}>
              {options.map(([value, text]) => (
                <option key={value} value={value}>
                  {translate(text)}
                </option>
              ))}
            </select>
          </label>
        ))}
      </div>
      <label className="tv-field">
        <span className="tv-label">{translate('简介')}</span>
        <textarea
          className="tv-input"
          rows={3}
          maxLength={1000}
          placeholder={translate('描述这个智能体擅长的工作')}
          aria-describedby={note}
          {...bind('publicDesc')}
        />
      </label>
      <p id={note} className="tv-hint">
        {translate('这里只登记配置，不上传账号凭据。执行器连接后才能确认模型可用性；默认关闭联网。')}
      </p>
    </>
  );
}

const choices = [
  {
    name: 'reasoningEffort',
    label: '推理强度',
    options: [
      ['low', '低'],
      ['medium', '中'],
      ['high', '高'],
      ['xhigh', '很高'],
    ],
  },
  {
    name: 'sandboxMode',
    label: '工作区权限',
    options: [
      ['read-only', '只读'],
      ['workspace-write', '可写工作区'],
    ],
  },
  {
    name: 'declaredAuthMode',
    label: '本机认证方式',
    options: [
      ['chatgpt', 'ChatGPT 账号 / 企业访问令牌'],
      ['api_key', 'API Key'],
    ],
  },
] as const;
