import { pickNumber, pickText, type Row, rowsOf, textsOf } from '#web/shared/api/answerReaders.ts';
import { type BusinessId, idCheck } from '#web/shared/api/businessId.ts';
import type { PermissionChoice } from './agentPreferences.ts';

/** What everything about private runs of one's own agents agrees on. */

export const runStatusLabels: Readonly<Record<string, string>> = {
  queued: '等待智能体处理',
  running: '正在本机处理…',
  completed: '已回复',
  failed: '执行失败，请重试',
  cancelled: '已取消',
};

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

/** An agent of the user's own. */
export interface PrivateAgent extends AgentFacts {
  readonly displayName: string;
  readonly revision?: number | undefined;
  readonly codexModel?: string | undefined;
  readonly sandboxMode?: string | undefined;
  readonly reasoningEffort?: string | undefined;
  readonly declaredAuthMode?: string | undefined;
}

/** With all that the service said of the agent: the connector wants to know it too. */
export const toPrivateAgent = (row: Row): PrivateAgent => ({
  ...row,
  id: pickText(row, 'id'),
  displayName: pickText(row, 'displayName'),
  agentStatus: pickNumber(row, 'agentStatus') ?? Number.NaN,
  executionType: pickText(row, 'executionType') || undefined,
  localConnected: row.localConnected === true,
  revision: pickNumber(row, 'revision'),
  codexModel: pickText(row, 'codexModel') || undefined,
  sandboxMode: pickText(row, 'sandboxMode') || undefined,
  reasoningEffort: pickText(row, 'reasoningEffort') || undefined,
  declaredAuthMode: pickText(row, 'declaredAuthMode') || undefined,
});

/** One instruction to an agent with its reply. Only the user sees it. */
export type PrivateRun = Readonly<ReturnType<typeof toPrivateRun>> & {
  /** The id under which the connector knows it. Only while the service does not know the run yet. */
  readonly liveRunId?: string | undefined;
};

/** A file that the agent made. */
export type RunArtifact = Readonly<ReturnType<typeof toArtifact>>;

export const isUnderWay = ({ status }: Pick<PrivateRun, 'status'>): boolean => status === 'queued' || status === 'running';

export const toPrivateRuns = (answer: unknown): readonly PrivateRun[] => rowsOf(answer).map(toPrivateRun);

const toPrivateRun = (row: Row) => ({
  ...textsOf(
    row,
    'id',
    'traceId',
    'conversationId',
    'agentId',
    'agentName',
    'instruction',
    'imageAttachmentId',
    'reply',
    'stageText',
    'errorCode',
  ),
  /** A key of `runStatusLabels`, or a word that this client does not know. */
  status: pickText(row, 'status'),
  /** `local_direct` for a run of this or another computer of the user's. */
  executionMode: pickText(row, 'executionMode'),
  ...textsOf(row, 'createTime', 'updateTime'),
  artifacts: rowsOf(row.artifacts).map(toArtifact),
});

const toArtifact = (row: Row) => ({
  attachmentId: pickText(row, 'attachmentId'),
  name: pickText(row, 'name'),
  mimeType: pickText(row, 'mimeType'),
  byteSize: pickNumber(row, 'byteSize') ?? 0,
});
