import { type OwnAgent, toOwnAgent } from '#web/features/agents/ownAgents.ts';
import { isSameConfig, validateAgentConfig } from '#web/features/agents/registration/agentConfig.ts';
import { agentRegistryApi, readAllAgents } from '#web/features/agents/registration/agentRegistryApi.ts';
import { saveOverNewest } from '#web/features/agents/registration/configController.ts';
import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { confirmWrite } from '#web/shared/commands/confirmWrite.ts';
import type { SetupForm } from './setupForm.ts';

/** Registers the agent of the form, or changes it. */
export async function saveSetup({ id, ...draft }: SetupForm, expectSameUser: () => void): Promise<OwnAgent> {
  if (id) return toOwnAgent((await saveOverNewest(id, draft, expectSameUser)).raw);
  const config = validateAgentConfig(draft.config);
  const find = async () => (await readAllAgents()).find((agent) => agent.revision === 0 && isSameConfig(agent, config))?.raw;
  // It is there already when nobody has heard what became of an earlier attempt.
  const known = await find();
  expectSameUser();
  const made = () =>
    confirmWrite({
      send: () => agentRegistryApi.create(config),
      readBack: find,
      confirms: (agent) => agent !== undefined,
      mismatchText: '登记结果尚未确认，请刷新后核对',
    });
  return toOwnAgent(recordOrEmpty(known ?? (await made())));
}
