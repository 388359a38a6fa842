import type { AgentConfig } from '#web/features/agents/registry/agentConfig.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { SelectField } from '#web/shared/ui/SelectField.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import './registration.css';

interface AgentFieldsProps {
  readonly form: AgentConfig;
  /** An agent keeps the code under which it was registered. */
  readonly hasFixedCode: boolean;
  readonly onEdit: (field: keyof AgentConfig, value: string) => void;
}

const efforts = [
  ['low', '低'],
  ['medium', '中'],
  ['high', '高'],
  ['xhigh', '很高'],
] as const;
const sandboxes = [
  ['read-only', '只读'],
  ['workspace-write', '可写工作区'],
] as const;
const signIns = [
  ['chatgpt', 'ChatGPT 账号 / 企业访问令牌'],
  ['api_key', 'API Key'],
] as const;
const codeHint = '3–64 位小写字母、数字、下划线或短横线，首位为字母或数字；创建后不可修改。';
const longestIntroduction = 1_000;

/** What the owner of an agent decides about it. */
export function AgentFields({ form, hasFixedCode, onEdit }: AgentFieldsProps) {
  const translate = useTranslate();
  const bound = (name: keyof AgentConfig) => ({
    value: form[name],
    track: `pages/AgentRegistrationPage.edit.${name}`,
    required: true,
    onChange: (value: string) => onEdit(name, value),
  });
  return (
    <>
      <div className="agent-fields">
        <TextField title="名称" maxLength={64} placeholder="例如 资料整理助手" {...bound('displayName')} />
        <TextField
          title="唯一代号"
          maxLength={64}
          placeholder="例如 document-helper"
          hint={codeHint}
          readOnly={hasFixedCode}
          {...bound('agentCode')}
        />
        <TextField
          title="Codex 模型"
          maxLength={128}
          placeholder="填写本机可用的模型名称"
          hint="连接执行器后才能确认模型是否可用。"
          {...bound('codexModel')}
        />
        <SelectField title="推理强度" options={efforts} {...bound('reasoningEffort')} />
        <SelectField title="工作区权限" options={sandboxes} {...bound('sandboxMode')} />
        <SelectField
          title="电脑认证方式"
          options={signIns}
          hint="未登录时会弹出登录窗口，完成后自动继续连接。"
          {...bound('declaredAuthMode')}
        />
      </div>
      <FormField title="简介（选填）" count={`${form.publicDesc.length} / ${longestIntroduction}`}>
        <textarea
          className="tv-input"
          rows={2}
          maxLength={longestIntroduction}
          value={form.publicDesc}
          placeholder={translate('描述擅长的工作，例如整理资料、输出结构化结果…')}
          aria-label={translate('简介')}
          data-track="pages/AgentRegistrationPage.edit.publicDesc"
          onChange={({ target }) => onEdit('publicDesc', target.value)}
        />
      </FormField>
    </>
  );
}
