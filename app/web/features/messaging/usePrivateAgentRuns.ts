import type { Effort, PermissionChoice } from './agentPreferences.ts';
import type { PrivateAgent, PrivateRun } from './privateRuns.ts';

export interface PrivateInstruction {
  readonly agent: PrivateAgent;
  readonly instruction: string;
  readonly imageAttachmentId: string | undefined;
  readonly effort: Effort;
  readonly permission: PermissionChoice;
  readonly workingDirectory: string;
}

/** A run that the connector has in hand. */
export interface ActiveRun {
  readonly agentId: string;
  readonly runId: string;
  readonly stage: string;
  readonly traceId?: string | undefined;
  readonly conversationId?: string | undefined;
}

export interface LocalSession {
  readonly agentId: string;
  readonly status: string;
}

/** Why an instruction did not start. */
export interface PrivateRunFailure extends Error {
  readonly code?: string | number | undefined;
  readonly traceId?: string | undefined;
  /** With the code `AGENT_BUSY`: what keeps the agent busy. */
  readonly activeRun?: ActiveRun | undefined;
}

export interface PrivateAgentRuns {
  /** All agents that the user can call. */
  readonly agents: readonly PrivateAgent[];
  /** Those that could begin at once; read only while the mention list is open. */
  readonly mentionAgents: readonly PrivateAgent[];
  readonly agentsLoaded: boolean;
  readonly runs: readonly PrivateRun[];
  readonly error: string;
  readonly connectionStage: string;
  readonly localConnector: {
    refresh(): Promise<{ readonly localSessions?: readonly LocalSession[] | undefined }>;
    readonly localSessions: readonly LocalSession[];
    readonly localRunningIds: ReadonlySet<string>;
    readonly activeRunsByAgent: ReadonlyMap<string, ActiveRun>;
  };
  /** Ends when the run has started, and fails with a `PrivateRunFailure` when it does not. */
  send(instruction: PrivateInstruction): Promise<void>;
  /** Reads the runs of the conversation again. */
  load(): Promise<void>;
  cancelAgentRun(agentId: string, runId?: string): Promise<void>;
}

const noRuns: PrivateAgentRuns = {
  agents: [],
  mentionAgents: [],
  agentsLoaded: true,
  runs: [],
  error: '',
  connectionStage: '',
  localConnector: {
    refresh: async () => ({}),
    localSessions: [],
    localRunningIds: new Set(),
    activeRunsByAgent: new Map(),
  },
  send: () => Promise.reject(new Error('智能体调用还没有开放')),
  load: async () => undefined,
  cancelAgentRun: async () => undefined,
};

/** Not built yet: private runs of the user's own agents in a conversation. */
export const usePrivateAgentRuns = (_conversationId: string, _requestedAgentId: string, _mentionOpen: boolean): PrivateAgentRuns => noRuns;
