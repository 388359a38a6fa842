import { activeAgentBanner } from '#web/features/messaging/runs/activeAgentBanner.ts';
import {
  AgentEffort,
  AgentPermission,
  type AgentPreferenceControls,
  AgentWorkingDirectory,
} from '#web/features/messaging/runs/agentRunOptions.tsx';
import type { PrivateAgent } from '#web/features/messaging/runs/privateRuns.ts';
import type { PrivateAgentRuns } from '#web/features/messaging/runs/usePrivateAgentRuns.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CopyButton } from '#web/shared/ui/CopyButton.tsx';
import { RemoveButton } from './ComposerBars.tsx';
import type { PrivateInstruction } from './usePrivateInstruction.ts';

interface AgentNoticesProps {
  readonly conversationId: string;
  readonly agent: PrivateAgent | undefined;
  readonly runs: PrivateAgentRuns;
  readonly instruction: PrivateInstruction;
}

/** Why an instruction did not start, or what keeps an agent busy here. */
export function AgentNotices({ conversationId, agent, runs, instruction }: AgentNoticesProps) {
  const translate = useTranslate();
  const { fault, isCancelling, cancelBusyAgentRun } = instruction;
  const { agents, localConnector } = runs;
  const banner = fault?.busyRun
    ? undefined
    : activeAgentBanner({ conversationId, selectedAgent: agent, agents, runs: runs.runs, ...localConnector });

  const cancelButton = (agentId: string, runId: string, track: string) => (
    <button
      className="tv-button is-small"
      type="button"
      disabled={isCancelling}
      data-track={`pages/MessagesPage.${track}`}
      onClick={() => cancelBusyAgentRun(agentId, runId)}
    >
      {translate(isCancelling ? '正在取消…' : '取消当前任务')}
    </button>
  );

  return (
    <>
      {fault && (
        <div className="messages-bar is-error" role="alert">
          <span>{fault.text}</span>
          {fault.traceId && <CopyButton text={fault.traceId} label="复制追踪码" track="pages/MessagesPage.copyTrace" />}
          {fault.busyRun && cancelButton(fault.busyRun.agentId, fault.busyRun.runId, 'cancelBusyAgentRun')}
        </div>
      )}
      {banner && (
        <div className="messages-bar" role="status">
          <span className="tv-spinner" aria-hidden="true" />
          <span>
            {banner.displayName} {translate('正在本机处理任务')}（{banner.stage}）
          </span>
          {cancelButton(banner.agentId, banner.runId, 'cancelBusyAgentRun.2')}
        </div>
      )}
    </>
  );
}

interface AgentTargetProps {
  readonly conversationId: string;
  readonly agent: PrivateAgent;
  readonly preferences: AgentPreferenceControls;
  readonly sending: boolean;
  readonly onDirectoryBusy: (busy: boolean) => void;
  readonly onRemove: () => void;
}

/** The agent that gets what is written, and how it is to work. */
export function AgentTarget({ conversationId, agent, preferences, sending, onDirectoryBusy, onRemove }: AgentTargetProps) {
  const translate = useTranslate();
  const { permission, effort, workingDirectory } = preferences;
  return (
    <div className="messages-bar is-agent">
      <span>
        <strong>{agent.displayName}</strong> {translate('· 指令和回复仅自己可见')}
      </span>
      <AgentPermission value={permission} onChange={preferences.setPermission} disabled={sending} />
      <AgentEffort value={effort} onChange={preferences.setEffort} disabled={sending} />
      <RemoveButton label="取消智能体调用并清空指令" track="pages/MessagesPage.setAgentSelection" disabled={sending} onClick={onRemove} />
      <AgentWorkingDirectory
        key={`${conversationId}:${agent.id}`}
        value={workingDirectory}
        onChange={preferences.setWorkingDirectory}
        onBusyChange={onDirectoryBusy}
        disabled={sending}
        permission={permission}
        defaultSandboxMode={agent.sandboxMode}
      />
    </div>
  );
}
