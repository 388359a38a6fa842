import { type AgentConfig, isSameConfig, revisionAfter } from '#web/features/agents/registry/agentConfig.ts';
import type { Agent, ListedAgent } from '#web/features/agents/registry/agentRegistryApi.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

/** A save that was sent, for as long as nobody knows what became of it. */
export interface AgentSaveAttempt {
  readonly config: AgentConfig;
  /** A new agent has one once the service has answered, or once it was found by its code. */
  readonly id?: BusinessId;
  /** What was changed; a new agent has none. */
  readonly baseline?: Agent;
  /** Which agents there were before a new one. */
  readonly earlierIds: readonly BusinessId[];
}

/** Whether an agent, as it was read afterwards, is what the attempt was to make of it. */
export function isSavedBy({ config, id, baseline, earlierIds }: AgentSaveAttempt, seen: Agent): boolean {
  if (seen.id !== id || !isSameConfig(seen, config)) return false;
  return baseline ? seen.revision === revisionAfter(baseline, config) : seen.revision === 0 && !earlierIds.includes(seen.id);
}

/** The agent that only this attempt can have made, while its answer is missing. */
export function madeBy({ config, earlierIds }: AgentSaveAttempt, agents: readonly ListedAgent[]): BusinessId | undefined {
  const [found, ...others] = agents.filter(({ agentCode }) => agentCode === config.agentCode);
  return found && others.length === 0 && !earlierIds.includes(found.id) ? found.id : undefined;
}
