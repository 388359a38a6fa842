import { useEffect } from 'react';
import { useNavigate } from 'react-router';
import { localOperations } from '#web/features/agents/local/localOperations.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { keptDesks } from '#web/shared/commands/keptDesks.ts';
import type { AgentListingAction } from './agentListing.ts';
import type { OwnAgent } from './ownAgents.ts';
import { createRegistryFrame } from './registryFrame.ts';
import { registryOperations } from './registryOperations.ts';

export type AgentRegistry = ReturnType<typeof useAgentRegistry>;

export function createAgentRegistry() {
  const frame = createRegistryFrame();
  return { ...frame, ...registryOperations(frame), ...localOperations(frame) };
}

/** What was pressed is carried out though the page is left. Whoever comes back meanwhile finds it at work. */
const agentRegistryOf = keptDesks(createAgentRegistry);

/** The user's agents, with what can be done with each. Some of it has a page of its own. */
export function useAgentRegistry() {
  const navigate = useNavigate();
  const registry = agentRegistryOf();
  const state = useController(registry);
  useEffect(() => {
    void registry.refresh();
    // What was typed there stays, but nobody comes back to an open dialog.
    return () => void (registry.getState().operation || registry.closeSetup());
  }, [registry]);
  return {
    ...registry,
    state,
    // A button stays as it is while its question is asked, or the focus would not find back to it.
    busy: state.operation === 'working',
    configure: ({ id, isLocal }: OwnAgent) => navigate(isLocal ? `/agents/configure?agentId=${id}` : `/agents/${id}/external-service`),
    async actOnListing(agent: OwnAgent, kind: AgentListingAction['kind']) {
      if (kind === 'publish' || kind === 'delist') await registry.setListed(agent, kind);
      else if (kind === 'create' || kind === 'resubmit') navigate(`/agents/listing?agentId=${agent.id}`);
    },
  };
}
