import { type BusinessId, idCheck } from '#web/shared/api/businessId.ts';
import type { PermissionChoice } from './agentPreferences.ts';

/** What everything about private runs of one's own agents agrees on. */

export const privateRunBase = '/app-api/vizid/app/aiagent/private-run';
export const agentBase = '/app-api/vizid/app/aiagent/agent';

export const runStatusLabels = {
  queued: '等待智能体处理',
  running: '正在本机处理…',
  completed: '已回复',
  failed: '执行失败，请重试',
  cancelled: '已取消',
} as const;

export type RunStatus = keyof typeof runStatusLabels;

const unknownTarget = '请选择有效的智能体和真实会话';

/** For the agent and the conversation of a run. */
export const checkRunTarget = idCheck({ inexact: '标识精度无效，请刷新后重试', malformed: unknownTarget, range: unknownTarget });

/** What decides whether an agent can be called. */
export interface AgentFacts {
  readonly id: BusinessId;
  /** 0 draft, 1 enabled, 2 disabled, 3 disabled by the platform. */
  readonly agentStatus: number;
  readonly executionType?: string | undefined;
  readonly localConnected?: boolean | undefined;
}

/** It runs on this computer, and the platform has not shut it off. */
export const isCallableAgent = ({ agentStatus, executionType }: AgentFacts): boolean =>
  [0, 1, 2].includes(agentStatus) && (executionType === undefined || executionType === 'codex_local');

/** It could begin at once. The connector knows better than the service which agents are connected. */
export const isAgentOnline = (agent: AgentFacts, connectedIds?: ReadonlySet<BusinessId>): boolean =>
  isCallableAgent(agent) && agent.agentStatus === 1 && (connectedIds ? connectedIds.has(agent.id) : agent.localConnected === true);

/** What a run may do: what was chosen for it, else the agent's own setting. */
export const sandboxModeOf = (chosen: PermissionChoice, agentSandboxMode: unknown): Exclude<PermissionChoice, ''> | undefined =>
  ([chosen, agentSandboxMode] as const).find((mode) => mode === 'read-only' || mode === 'workspace-write');

/** An agent of the user's own, as a composer needs it. */
export interface PrivateAgent extends AgentFacts {
  readonly displayName: string;
  readonly sandboxMode?: string | undefined;
  readonly reasoningEffort?: string | undefined;
}

/** One instruction to an agent with its reply. Only the user sees it. */
export interface PrivateRun {
  readonly id: string;
  /** The id under which the connector knows a run of this window. */
  readonly liveRunId?: string | undefined;
  readonly traceId: string;
  readonly conversationId: string;
  readonly agentId: string;
  readonly agentName: string;
  readonly instruction: string;
  readonly reply: string;
  readonly stageText: string;
  readonly status: RunStatus;
}
