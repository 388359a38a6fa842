import { SelectField } from '#web/shared/ui/SelectField.tsx';
import { TextArea } from '#web/shared/ui/TextArea.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import type { AgentConfig } from './agentConfig.ts';
import './registration.css';

const code = 'pages/AgentConfigFields';

interface AgentConfigFieldsProps {
  readonly form: AgentConfig;
  /** Others refer to an agent by its code once it is registered. */
  readonly isRegistered: boolean;
  /** What the way of signing in is called here. */
  readonly signInTitle: string;
  readonly setField: (name: keyof AgentConfig, value: string) => void;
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

/** The configuration of an agent that Codex runs on its owner's computer. */
export function AgentConfigFields({ form, isRegistered, signInTitle, setField }: AgentConfigFieldsProps) {
  const bound = (name: keyof AgentConfig) => ({
    value: form[name],
    track: `${code}.${name}`,
    required: true,
    onChange: (value: string) => setField(name, value),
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
          readOnly={isRegistered}
          // Browsers read it by the rules that take a bare hyphen there for a range.
          pattern="[a-z0-9][a-z0-9_\-]{2,63}"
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
          title={signInTitle}
          options={signIns}
          hint="未登录时会弹出登录窗口，完成后自动继续连接。"
          {...bound('declaredAuthMode')}
        />
      </div>
      <TextArea
        label="简介（选填）"
        name="简介"
        rows={2}
        longest={1_000}
        placeholder="描述擅长的工作，例如整理资料、输出结构化结果…"
        {...bound('publicDesc')}
        required={false}
      />
    </>
  );
}
