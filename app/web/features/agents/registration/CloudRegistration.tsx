import { useEffect, useEffectEvent } from 'react';
import { useNavigate } from 'react-router';
import { IntegrationForm } from '#web/features/agents/integrations/IntegrationForm.tsx';
import { AgentSourcePicker } from '#web/features/agents/integrations/IntegrationPresentation.tsx';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { fieldsLike, useKeptFields } from '#web/shared/commands/useKeptFields.ts';
import { showToast } from '#web/shared/feedback/toasts.ts';
import { OpenNewRecord } from '#web/shared/ui/commandNotices.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { StatusLine } from '#web/shared/ui/StatusLine.tsx';
import { TextArea } from '#web/shared/ui/TextArea.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { outsideRegistrationOf } from './registrationCommand.ts';

const code = 'features/agent-integration/IntegrationPages';
const blankAgent = { agentCode: '', displayName: '', publicDesc: '', provider: '' };

/** Registers an agent that runs with an outside platform. What it calls there is said in the next step. */
export function CloudRegistration({ provider = 'coze' }: { readonly provider?: string }) {
  const navigate = useNavigate();
  const command = outsideRegistrationOf();
  const { busy, held, error, made } = useController(command);
  const [typed, write, forget] = useKeptFields(`outside-agent:${provider}`, fieldsLike(blankAgent));
  const agent = { ...blankAgent, provider, ...typed };
  const edit = (change: Partial<typeof blankAgent>) => {
    write({ ...agent, ...change });
    command.clearOutcome();
  };

  const goOn = useEffectEvent(() => {
    const taken = command.take();
    if (!taken) return;
    const { agentCode, displayName } = taken.command.wanted;
    // Whoever writes of another agent by now goes on with that.
    if (agentCode !== agent.agentCode) return showToast(`「${displayName}」已登记`);
    forget();
    navigate(`/agents/${taken.record.id}/external-service`);
  });
  useEffect(() => {
    if (made) goOn();
  }, [made]);

  return (
    <>
      <PageSubject title="登记智能体" text="选择第三方来源，下一步绑定已发布的服务。" />
      <OpenNewRecord command={command} label="上次登记尚未确认完成，本机输入已保留；不会重复提交。" track={`${code}.registration`} />
      <IntegrationForm
        status={<StatusLine text={busy ? '正在处理，请稍候…' : ''} error={held ? '' : error} />}
        submitLabel="保存并绑定服务"
        disabled={busy || held !== undefined}
        busy={busy}
        track={`${code}.register`}
        // The page may have been left meanwhile.
        onSubmit={() => void command.make(agent).then(() => command.getState().made && forget())}
      >
        <fieldset className="tv-panel" disabled={busy}>
          <AgentSourcePicker provider={agent.provider} onChange={(chosen) => edit({ provider: chosen })} />
          <div className="tv-pair">
            <TextField
              title="智能体名称"
              required
              maxLength={64}
              placeholder="例如 门店活动策划助手"
              value={agent.displayName}
              track={`${code}.displayName`}
              onChange={(displayName) => edit({ displayName })}
            />
            <TextField
              title="唯一代号"
              required
              maxLength={64}
              pattern="[a-z0-9][a-z0-9_\-]{2,63}"
              placeholder="例如 store-event-helper"
              hint="3–64 位小写字母、数字、下划线或短横线，创建后用于识别这个智能体。"
              value={agent.agentCode}
              track={`${code}.agentCode`}
              onChange={(agentCode) => edit({ agentCode })}
            />
          </div>
          <TextArea
            label="用途说明"
            rows={3}
            longest={1000}
            value={agent.publicDesc}
            placeholder="说明擅长的工作、需要的资料和预期结果，方便后续完善服务。"
            track={`${code}.publicDesc`}
            onChange={(publicDesc) => edit({ publicDesc })}
          />
        </fieldset>
      </IntegrationForm>
    </>
  );
}
