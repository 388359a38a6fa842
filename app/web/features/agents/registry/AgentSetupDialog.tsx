import type { FormEvent } from 'react';
import { LocalConnectorSetup } from '#web/features/agents/local/LocalConnectorSetup.tsx';
import type { SetupForm } from '#web/features/agents/local/setupForm.ts';
import { agentStatus } from '#web/features/agents/ownAgents.ts';
import { AgentConfigFields } from '#web/features/agents/registration/AgentConfigFields.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import type { AgentRegistry } from './useAgentRegistry.ts';

const code = 'pages/AgentRegistryPanel';

interface AgentSetupDialogProps {
  readonly setup: SetupForm;
  readonly registry: AgentRegistry;
}

/** Saves an agent's configuration and connects it to this computer in one go. */
export function AgentSetupDialog({ setup, registry }: AgentSetupDialogProps) {
  const translate = useTranslate();
  const { busy } = registry;
  const { close, edit } = registry.setup;
  const { data: agents = [], outcome, stage } = registry.state;
  const title = translate('开启 Codex（仅连接当前电脑）');
  // An agent that runs elsewhere has nothing to be connected here.
  const offered = agents.filter((agent) => agent.isLocal && agent.agentStatus !== agentStatus.disabledByPlatform);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void registry.submitSetup();
  };
  return (
    <ModalDialog open label={title} busy={busy} className="is-wide" onCancel={close}>
      <form onSubmit={submit}>
        <DialogHead title={title} closeLabel={translate('取消')} track={`${code}.closeSetup`} disabled={busy} onClose={close}>
          {translate('使用这台电脑的 Codex。连接状态仅作用于当前电脑，不会同步到服务器或其他设备。')}
        </DialogHead>
        <div className="tv-dialog-body">
          <LocalConnectorSetup />
          {offered.length > 0 && (
            <label className="tv-field">
              <span className="tv-label">{translate('选择已有配置')}</span>
              <select
                className="tv-select"
                value={setup.id ?? ''}
                disabled={busy}
                data-track={`${code}.openSetup`}
                onChange={({ target }) => registry.openSetup(offered.find(({ id }) => id === target.value))}
              >
                <option value="">{translate('新建配置')}</option>
                {offered.map(({ id, displayName }) => (
                  <option key={id} value={id}>
                    {displayName}
                  </option>
                ))}
              </select>
            </label>
          )}
          <fieldset className="local-fields" disabled={busy}>
            <AgentConfigFields form={setup.config} isRegistered={setup.id !== undefined} signInTitle="本机认证方式" setField={edit} />
          </fieldset>
          <p className="tv-hint">{translate('这里只登记配置，不上传账号凭据。执行器连接后才能确认模型可用性；默认关闭联网。')}</p>
          <p className="tv-hint">{translate('支持 ChatGPT、API Key 或企业访问令牌登录；登录凭据只交给本机 Codex。')}</p>
          {outcome?.isError && (
            <p className="tv-error" role="alert">
              {translate(outcome.text)}
            </p>
          )}
          {busy && (
            <p className="local-stage" role="status">
              <span className="tv-spinner" aria-hidden />
              {translate(stage || '正在保存配置…')}
            </p>
          )}
        </div>
        <footer className="tv-dialog-foot">
          <CommandButton look="is-primary" text="保存并连接本机" busyText="正在处理…" isBusy={busy} track={`${code}.submitSetup`} />
        </footer>
      </form>
    </ModalDialog>
  );
}
