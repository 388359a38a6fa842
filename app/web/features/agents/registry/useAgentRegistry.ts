import { useCallback, useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import type { AgentListingAction } from '#web/features/agents/agentListing.ts';
import { localOperations } from '#web/features/agents/local/localOperations.ts';
import type { OwnAgent } from '#web/features/agents/ownAgents.ts';
import { createRegistryController } from '#web/features/agents/registryController.ts';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { keptControllers } from '#web/shared/commands/keptControllers.ts';
import { registryOperations } from './registryOperations.ts';

export type AgentRegistry = ReturnType<typeof useAgentRegistry>;

export function createAgentRegistry() {
  const controller = createRegistryController();
  return { ...controller, ...registryOperations(controller), ...localOperations(controller) };
}

/** What was pressed is carried out though the page is left. Whoever comes back meanwhile finds it at work. */
const agentRegistryOf = keptControllers(createAgentRegistry);

/** The user's agents, with what can be done with each. Some of it has a page of its own. */
export function useAgentRegistry() {
  const navigate = useNavigate();
  const registry = agentRegistryOf();
  const state = useController(registry);
  /** A reading that the user waits for, unlike those by the clock. */
  const [isReading, setReading] = useState(true);
  const refresh = useCallback(async () => {
    setReading(true);
    await registry.refresh();
    setReading(false);
  }, [registry]);
  useEffect(() => {
    void refresh();
    const stopPolling = pollWhileVisible({ everyMs: 15_000, tick: registry.follow, mayRun: () => !registry.getState().busy });
    return () => {
      stopPolling();
      // What was typed there stays, but nobody comes back to an open dialog.
      if (!registry.getState().busy) registry.setup.close();
    };
  }, [registry, refresh]);
  return {
    ...registry,
    state,
    isReading,
    refresh,
    busy: state.busy !== '',
    configure: ({ id, isLocal }: OwnAgent) => navigate(isLocal ? `/agents/configure?agentId=${id}` : `/agents/${id}/external-service`),
    async actOnListing(agent: OwnAgent, kind: AgentListingAction['kind']) {
      if (kind === 'publish' || kind === 'delist') await registry.setListed(agent, kind);
      else if (kind === 'create' || kind === 'resubmit') navigate(`/agents/listing?agentId=${agent.id}`);
    },
  };
}
