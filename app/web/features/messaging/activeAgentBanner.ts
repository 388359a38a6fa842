import type { PrivateAgent, PrivateRun } from './privateRuns.ts';
import type { PrivateAgentRuns } from './usePrivateAgentRuns.ts';

export interface AgentBanner {
  readonly agentId: string;
  readonly runId: string;
  readonly displayName: string;
  readonly stage: string;
}

interface BannerFacts extends Pick<PrivateAgentRuns['localConnector'], 'activeRunsByAgent' | 'localSessions'> {
  readonly conversationId: string;
  readonly selectedAgent: PrivateAgent | undefined;
  readonly agents: readonly PrivateAgent[];
  readonly runs: readonly PrivateRun[];
}

/** Not built yet: the run that keeps an agent busy in this conversation. */
export const activeAgentBanner = (_: BannerFacts): AgentBanner | undefined => undefined;
