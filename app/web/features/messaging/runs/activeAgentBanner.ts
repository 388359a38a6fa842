/*
 * Picks the one busy agent worth telling of and gathers its run id, name and stage from whichever
 * source knows them. Two sources are joined: the connector's active runs by agent, and the
 * conversation's rows that are running with a liveRunId.
 */
import type { LocalConnectorState } from '#web/shared/connector/useLocalConnectorState.ts';
import type { PrivateAgent, PrivateRun } from './privateRuns.ts';

interface BannerFacts extends Pick<LocalConnectorState, 'activeRunsByAgent' | 'localSessions'> {
  readonly conversationId: string;
  readonly selectedAgent: PrivateAgent | undefined;
  readonly agents: readonly PrivateAgent[];
  /** Those of the conversation. */
  readonly runs: readonly PrivateRun[];
}

/** What keeps an agent busy: the one that the user is about to call, else one that works for this conversation. */
export function activeAgentBanner(facts: BannerFacts) {
  const { conversationId, selectedAgent, agents, localSessions, activeRunsByAgent } = facts;
  const active = [...activeRunsByAgent.values()];
  const live = facts.runs.filter(({ liveRunId, status }) => liveRunId && status === 'running');
  // The selected agent counts wherever it works. With none selected the first search matches
  // nothing, and the choice falls to a run for this conversation, then to the last live row.
  const busiest =
    [...active, ...live].find(({ agentId }) => agentId === selectedAgent?.id) ??
    active.find((run) => run.conversationId === conversationId) ??
    live.at(-1);
  if (!busiest) return undefined;

  const { agentId } = busiest;
  const run = activeRunsByAgent.get(agentId);
  // When the connector names a run, the row must be of that same run, so another run's stage text
  // is not shown for it.
  const row = live.findLast((shown) => shown.agentId === agentId && (!run?.runId || run.runId === shown.liveRunId));
  // In order of preference. False and empty names are skipped, and the number stands in when none
  // is left.
  const names = [
    selectedAgent?.id === agentId && selectedAgent.displayName,
    localSessions.find((session) => session.agentId === agentId)?.displayName,
    agents.find(({ id }) => id === agentId)?.displayName,
    row?.agentName,
  ];
  return {
    agentId,
    runId: run?.runId || row?.liveRunId || '',
    displayName: names.find(Boolean) || `智能体 #${agentId}`,
    stage: row?.stageText || run?.stage || '执行中',
  };
}
