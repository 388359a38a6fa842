import { useEffect, useEffectEvent, useState } from 'react';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useRecordController } from '#web/shared/commands/recordController.ts';
import { useKeptFields } from '#web/shared/commands/useKeptFields.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { KeptEdits } from '#web/shared/ui/KeptEdits.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { StatusLine } from '#web/shared/ui/StatusLine.tsx';
import { AgentForm, useWayToOwnAgents } from './AgentForm.tsx';
import { type AgentConfig, blankAgentConfig } from './agentConfig.ts';
import type { Agent } from './agentRegistryApi.ts';
import {
  type ConfigDraft,
  conflictIn,
  createConfigController,
  draftOf,
  isLocked,
  isUnsaved,
  overNewest,
  readConfigDraft,
  savedText,
} from './configController.ts';

const track = 'pages/AgentRegistrationPage';

const fieldNames = [
  ['displayName', '名称'],
  ['codexModel', 'Codex 模型'],
  ['reasoningEffort', '推理强度'],
  ['sandboxMode', '工作区权限'],
  ['declaredAuthMode', '电脑认证方式'],
  ['publicDesc', '简介'],
] as const;

/** Changes how an agent that runs on the user's own computer is called and run. */
export function AgentConfiguration({ agentId }: { readonly agentId: BusinessId }) {
  const leave = useWayToOwnAgents();
  const controller = useRecordController(() => createConfigController(agentId));
  const { data: agent, isReading, readError, busy, outcome, unconfirmed } = useController(controller);
  const [kept, write, forget] = useKeptFields(`agent:${agentId}`, readConfigDraft);
  const [notice, setNotice] = useState('');
  const draft = kept && (!agent || isUnsaved(kept, agent)) ? kept : agent && draftOf(agent);
  const conflict = agent && draft && !busy ? conflictIn(draft, agent) : '';
  // In a conflict the form shows what the agent becomes with the user's changes.
  const { config } = (agent && draft ? overNewest(draft, agent) : draft) ?? { config: blankAgentConfig };
  // What a reading leads to rests on what was written when it began.
  const isOpen = agent !== undefined && !isLocked(agent) && !conflict && !busy && !isReading;
  const { isError = false, text: told = '' } = outcome ?? {};

  const goOnWith = (next: ConfigDraft, text = '') => {
    write(next);
    controller.clearOutcome();
    setNotice(text);
  };
  const leaveSaved = () => {
    forget();
    leave(savedText);
  };
  /** Tells also what nobody knew of the last save. */
  const look = async () => {
    const newest = await controller.refresh();
    if (newest && kept && isUnsaved(kept, newest)) goOnWith(kept, '已读取最新配置，本机输入已保留。');
    else if (newest && isError) leaveSaved();
  };
  const isSaved = told !== '' && !isError;
  const tellSaved = useEffectEvent(leaveSaved);
  useEffect(() => {
    if (isSaved) tellSaved();
  }, [isSaved]);

  return (
    <AgentForm
      intro="修改已登记的基本信息与运行配置。"
      saveText="保存配置"
      config={config}
      isRegistered
      isOpen={isOpen}
      busy={busy && '正在保存配置…'}
      setField={(name, value) => draft && goOnWith({ ...draft, config: { ...config, [name]: value } })}
      onSave={() => draft && void controller.save(draft, forget)}
      status={
        <StatusLine text={isReading ? '正在读取智能体配置…' : isError ? '' : notice} error={isError ? told : readError}>
          {(unconfirmed.save || readError) && (
            <CommandButton look="is-small" text="重新读取确认" disabled={isReading} track={`${track}.reload`} onPress={look} />
          )}
        </StatusLine>
      }
      notices={agent && draft && <DraftNotices agent={agent} draft={draft} config={config} conflict={conflict} onGoOn={goOnWith} />}
    />
  );
}

interface DraftNoticesProps {
  readonly agent: Agent;
  readonly draft: ConfigDraft;
  /** The draft over the agent. */
  readonly config: AgentConfig;
  readonly conflict: string;
  readonly onGoOn: (next: ConfigDraft, text?: string) => void;
}

/** What keeps the user from saving the draft, and what they have changed at an earlier visit. */
function DraftNotices({ agent, draft, config, conflict, onGoOn }: DraftNoticesProps) {
  const translate = useTranslate();
  const changed = fieldNames.filter(([name]) => config[name] !== agent[name]).map(([, text]) => translate(text));
  return (
    <>
      <Notice tone="warning" text={isLocked(agent) && !conflict ? translate('此智能体已被平台停用，暂时不能修改配置。') : ''} />
      <FocusedNotice tone="warning" title={translate(conflict)} text={conflict && `${translate('本机修改：')}${changed.join('、')}`}>
        <div className="tv-buttons">
          {!isLocked(agent) && (
            <CommandButton
              text="保留本机修改继续"
              track={`${track}.resolveConflict`}
              onPress={() => onGoOn(overNewest(draft, agent), '已保留本机修改，下次保存将使用刚读取的配置版本。')}
            />
          )}
          <CommandButton
            text="使用服务端配置"
            track={`${track}.resolveConflict.2`}
            onPress={() => onGoOn(draftOf(agent), '已采用服务端配置。')}
          />
        </div>
      </FocusedNotice>
      <KeptEdits
        edits={conflict ? {} : config}
        saved={agent}
        names={fieldNames}
        track={`${track}.dropEdits`}
        onForget={(left) => onGoOn({ ...draft, config: { ...draft.seen, ...left } })}
      />
    </>
  );
}
