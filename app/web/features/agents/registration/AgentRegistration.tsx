import { type FormEvent, useEffect } from 'react';
import { Link, useNavigate } from 'react-router';
import { AgentSetupGuide, ownAgentsPath } from '#web/features/agents/integrations/IntegrationPresentation.tsx';
import { StatusLine } from '#web/features/agents/integrations/IntegrationStatus.tsx';
import { AgentConfigFields } from '#web/features/agents/registry/AgentConfigFields.tsx';
import type { AgentConfig } from '#web/features/agents/registry/agentConfig.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { AgentFlowGuide } from './AgentFlowGuide.tsx';
import type { AgentFlowGuideReply } from './agentFlowApi.ts';
import { type AgentSaveMode, type AgentSaveState, isEditable, isLocked } from './agentSave.ts';
import { FoldedGuide } from './FoldedGuide.tsx';
import { type AgentRegistrationDesk, useAgentRegistration } from './useAgentRegistration.ts';

const code = 'pages/AgentRegistrationPage';

const texts = {
  create: { intro: '登记你的智能体，保存后可在“我的智能体”中管理。', save: '保存智能体' },
  config: { intro: '修改已登记的基本信息与运行配置。', save: '保存配置' },
};

/** What the assistant may propose, in the order in which it goes into the form. */
const proposedFields = ['displayName', 'agentCode', 'codexModel', 'publicDesc'] as const satisfies readonly (keyof AgentConfig)[];

interface AgentRegistrationProps {
  readonly mode: AgentSaveMode;
  readonly agentId: BusinessId;
}

/** Registers an agent that runs on the user's own computer, or changes one. */
export function AgentRegistration({ mode, agentId }: AgentRegistrationProps) {
  const translate = useTranslate();
  const navigate = useNavigate();
  const { state, desk } = useAgentRegistration(mode, agentId);
  const isOpen = isEditable(state);
  const isBusy = state.busy !== '';
  const leave = () => navigate(ownAgentsPath, { replace: true });

  const isSaved = state.phase === 'saved';
  const { notice } = state;
  useEffect(() => {
    if (isSaved) navigate(ownAgentsPath, { replace: true, state: { notice } });
  }, [isSaved, notice, navigate]);

  const apply = (fields: AgentFlowGuideReply['fields']) => {
    for (const name of proposedFields) if (fields[name]) desk.edit(name, fields[name]);
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void desk.save();
  };
  return (
    <div className="tv-columns">
      <PageBack label="返回我的智能体" disabled={isBusy} onClick={leave} />
      <div className="tv-stack">
        <header className="tv-subject">
          <div>
            <h2>{translate('基本信息与运行配置')}</h2>
            <p>{translate(texts[mode].intro)}</p>
          </div>
        </header>
        <Notice tone="warning" text={isLocked(state) ? translate('此智能体已被平台停用，暂时不能修改配置。') : ''} />
        <form className="tv-stack" noValidate onSubmit={submit}>
          <div className="tv-panels">
            {mode === 'create' && (
              <>
                <RunSource />
                <AgentFlowGuide scene="AGENT_REGISTER" disabled={!isOpen} onApply={apply} />
              </>
            )}
            <fieldset className="tv-panel" disabled={!isOpen}>
              <AgentConfigFields form={state.form} isRegistered={mode === 'config'} signInTitle="电脑认证方式" setField={desk.edit} />
              <p className="tv-hint">
                {translate(
                  '这里只登记配置，不上传账号凭据，默认关闭联网。修改模型、权限、认证方式或推理强度后，需要在电脑重新连接；修改名称或运行配置后，已有上架服务需重新审核。',
                )}
              </p>
            </fieldset>
          </div>
          <div className="tv-actionbar">
            <SaveStatus state={state} desk={desk} />
            <CommandButton text="取消" disabled={isBusy} track={`${code}.goBack`} onPress={leave} />
            <CommandButton
              look="is-primary"
              text={texts[mode].save}
              busyText={state.busy}
              isBusy={isBusy}
              disabled={!isOpen}
              track={`${code}.save`}
            />
          </div>
        </form>
      </div>
      <FoldedGuide>
        <AgentSetupGuide kind="local" />
      </FoldedGuide>
    </div>
  );
}

/** Agents that run elsewhere are registered on a page of their own. */
function RunSource() {
  const translate = useTranslate();
  return (
    <div className="tv-panel">
      <div className="tv-buttons">
        <span className="tv-label">{translate('运行来源')}</span>
        <span className="tv-tag is-info">{translate('本地智能体')}</span>
        <Link className="tv-button is-quiet" to="/agents/cloud-register?provider=coze" data-track={`${code}.Link`}>
          {translate('使用扣子')}
        </Link>
        <Link className="tv-button is-quiet" to="/agents/cloud-register?provider=dify" data-track={`${code}.Link.2`}>
          {translate('使用 Dify')}
        </Link>
      </div>
    </div>
  );
}

interface SaveStatusProps {
  readonly state: AgentSaveState;
  readonly desk: AgentRegistrationDesk;
}

/** What became of the last step, with the way out of a failure. */
function SaveStatus({ state: { phase, busy, notice, error }, desk }: SaveStatusProps) {
  const wayOut = (label: string, act: () => void, track: string) => (
    <CommandButton look="is-small" text={label} disabled={busy !== ''} track={`${code}.${track}`} onPress={act} />
  );
  return (
    <StatusLine text={busy || notice} error={error}>
      {phase === 'conflict' && wayOut('保留本机修改继续', () => desk.resolveConflict('local'), 'resolveConflict')}
      {phase === 'conflict' && wayOut('使用服务端配置', () => desk.resolveConflict('server'), 'resolveConflict.2')}
      {(phase === 'uncertain' || phase === 'unread') && wayOut('重新读取确认', desk.reload, 'reload')}
    </StatusLine>
  );
}
