import type { FormEvent, ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { AgentSetupGuide } from '#web/features/agents/integrations/IntegrationPresentation.tsx';
import { ownAgentsPath } from '#web/features/agents/ownAgents.ts';
import { useIsMounted } from '#web/shared/async/useIsMounted.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { AgentConfigFields } from './AgentConfigFields.tsx';
import type { AgentConfig } from './agentConfig.ts';
import { FoldedGuide } from './FoldedGuide.tsx';

const code = 'pages/AgentRegistrationPage';

interface AgentFormProps {
  readonly intro: string;
  readonly saveText: string;
  readonly config: AgentConfig;
  readonly isRegistered: boolean;
  /** Whether the user may change it now. */
  readonly isOpen: boolean;
  readonly canSave?: boolean;
  /** What goes on; empty when nothing does. */
  readonly busy: string;
  readonly setField: (name: keyof AgentConfig, value: string) => void;
  readonly onSave: () => void;
  /** What became of the last step, beside the buttons. */
  readonly status: ReactNode;
  /** What has to be said first. */
  readonly notices: ReactNode;
  /** Further panels, above the fields. */
  readonly children?: ReactNode;
}

/** The page on which an agent that runs on the user's own computer is registered or changed. */
export function AgentForm(props: AgentFormProps) {
  const { intro, saveText, config, isRegistered, isOpen, canSave = isOpen, busy, setField, onSave, status, notices, children } = props;
  const translate = useTranslate();
  const leave = useWayToOwnAgents();
  const isBusy = busy !== '';
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSave();
  };
  return (
    <div className="tv-columns">
      <PageBack label="返回我的智能体" disabled={isBusy} onClick={() => leave()} />
      <div className="tv-stack">
        <PageSubject title="基本信息与运行配置" text={intro} />
        {notices}
        <form className="tv-stack" onSubmit={submit}>
          <div className="tv-panels">
            {children}
            <fieldset className="tv-panel" disabled={!isOpen}>
              <AgentConfigFields form={config} isRegistered={isRegistered} signInTitle="电脑认证方式" setField={setField} />
              <p className="tv-hint">
                {translate(
                  '这里只登记配置，不上传账号凭据，默认关闭联网。修改模型、权限、认证方式或推理强度后，需要在电脑重新连接；修改名称或运行配置后，已有上架服务需重新审核。',
                )}
              </p>
            </fieldset>
          </div>
          <div className="tv-actionbar">
            {status}
            <CommandButton text="取消" disabled={isBusy} track={`${code}.goBack`} onPress={() => leave()} />
            <CommandButton look="is-primary" text={saveText} busyText={busy} isBusy={isBusy} disabled={!canSave} track={`${code}.save`} />
          </div>
        </form>
      </div>
      <FoldedGuide>
        <AgentSetupGuide kind="local" />
      </FoldedGuide>
    </div>
  );
}

/** Leads back to the user's agents, where `notice` is said, unless they have gone elsewhere meanwhile. */
export function useWayToOwnAgents() {
  const navigate = useNavigate();
  const isShown = useIsMounted();
  return (notice = '') => void (isShown.current && navigate(ownAgentsPath, { replace: true, state: notice ? { notice } : null }));
}
