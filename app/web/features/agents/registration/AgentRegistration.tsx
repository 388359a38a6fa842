import { useEffect, useEffectEvent, useState } from 'react';
import { Link } from 'react-router';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { fieldsLike, useKeptFields } from '#web/shared/commands/useKeptFields.ts';
import { showToast } from '#web/shared/feedback/toasts.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { OpenNewRecord } from '#web/shared/ui/commandNotices.tsx';
import { StatusLine } from '#web/shared/ui/StatusLine.tsx';
import { AgentFlowGuide } from './AgentFlowGuide.tsx';
import { AgentForm, useWayToOwnAgents } from './AgentForm.tsx';
import { type AgentConfig, blankAgentConfig, isSameConfig, validateAgentConfig } from './agentConfig.ts';
import type { AgentFlowGuideReply } from './agentFlowApi.ts';
import { registrationCommandOf } from './registrationCommand.ts';

const track = 'pages/AgentRegistrationPage';

/** What the assistant may propose, in the order in which it goes into the form. */
const proposedFields = ['displayName', 'agentCode', 'codexModel', 'publicDesc'] as const satisfies readonly (keyof AgentConfig)[];

/** Registers an agent that runs on the user's own computer. */
export function AgentRegistration() {
  const leave = useWayToOwnAgents();
  const command = registrationCommandOf();
  const { busy, held, error, made } = useController(command);
  const [typed, write, forget] = useKeptFields('agent', fieldsLike(blankAgentConfig));
  // What was sent from a window that is closed by now has to be settled first.
  const [sentBefore] = useState(() => fieldsLike(blankAgentConfig)(held?.wanted));
  const [fault, setFault] = useState('');
  const form = { ...blankAgentConfig, ...(typed ?? sentBefore) };
  // Another window may be at another agent.
  const isSent = held !== undefined && isSameConfig(form, held.wanted);
  const isOpen = !busy && !isSent;

  const edit = (fields: Partial<AgentConfig>) => {
    write({ ...form, ...fields });
    setFault('');
    command.clearOutcome();
  };
  const save = () => {
    try {
      const config = validateAgentConfig(form);
      write(config);
      // The page may have been left meanwhile.
      void command.make(config).then(() => command.getState().made && forget());
    } catch (failure) {
      setFault(failureText(failure, ''));
    }
  };
  const apply = (fields: AgentFlowGuideReply['fields']) =>
    edit(Object.fromEntries(proposedFields.filter((name) => fields[name]).map((name) => [name, fields[name]])));

  /** What stood in the blank form was not written by anybody. */
  const written = Object.fromEntries(proposedFields.map((name) => [name, form[name] === blankAgentConfig[name] ? '' : form[name]]));

  const tellMade = useEffectEvent(() => {
    const taken = command.take();
    if (!taken) return;
    // Whoever writes of another agent by now goes on with that.
    if (!isSameConfig(form, taken.command.wanted)) return showToast(`「${taken.record.displayName}」已登记`);
    forget();
    leave('智能体已登记，详情读取已确认。');
  });
  useEffect(() => {
    if (made) tellMade();
  }, [made]);

  return (
    <AgentForm
      intro="登记你的智能体，保存后可在“我的智能体”中管理。"
      saveText="保存智能体"
      config={form}
      isRegistered={false}
      isOpen={isOpen}
      canSave={!busy && !held}
      busy={busy ? '正在登记智能体…' : ''}
      setField={(name, value) => edit({ [name]: value })}
      onSave={save}
      status={<StatusLine text="" error={fault || (held ? '' : error)} />}
      notices={<OpenNewRecord command={command} label="上次保存尚未确认完成，本机输入已保留；不会重复提交。" track={track} />}
    >
      <RunSource />
      <AgentFlowGuide scene="AGENT_REGISTER" disabled={!isOpen} written={written} onApply={apply} />
    </AgentForm>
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
        <Link className="tv-button is-quiet" to="/agents/cloud-register?provider=coze" data-track={`${track}.Link`}>
          {translate('使用扣子')}
        </Link>
        <Link className="tv-button is-quiet" to="/agents/cloud-register?provider=dify" data-track={`${track}.Link.2`}>
          {translate('使用 Dify')}
        </Link>
      </div>
    </div>
  );
}
