import { outsideAgentApi } from '#web/features/agents/integrations/integrationApi.ts';
import type { Row } from '#web/shared/api/answerReaders.ts';
import { keptControllers } from '#web/shared/commands/keptControllers.ts';
import { createNewRecord } from '#web/shared/commands/newRecord.ts';
import { type AgentConfig, validateAgentConfig } from './agentConfig.ts';
import { agentRegistryApi, type ListedAgent, readAllAgents } from './agentRegistryApi.ts';

/** An agent is registered once for each decision. */
const registration = {
  readNewest: readAllAgents,
  expectRoom({ agentCode }: Row, there: readonly ListedAgent[]) {
    if (there.some((agent) => agent.agentCode === agentCode)) throw new Error('该代号已使用，请换一个');
  },
  refused: (reason: string) => `${reason || '保存失败'}；本机输入已保留。`,
  done: '智能体已登记',
};

/** One that runs on the user's own computer counts once the registry shows exactly what was sent. */
export const createRegistrationCommand = () =>
  createNewRecord({
    ...registration,
    storedAs: 'agent',
    send: async (wanted, requestId) => (await agentRegistryApi.create(validateAgentConfig(wanted), requestId)).id,
    fieldsOf: ({ revision, ...agent }): Partial<AgentConfig> => (revision === 0 ? agent : {}),
  });
export const registrationCommandOf = keptControllers(createRegistrationCommand);

/** One that runs with an outside platform. */
export const createOutsideRegistration = () =>
  createNewRecord({
    ...registration,
    storedAs: 'outside-agent',
    send: (wanted, requestId) => outsideAgentApi.register(wanted, requestId),
    fieldsOf: ({ agentCode, raw = {} }) => ({
      agentCode,
      displayName: raw.displayName,
      publicDesc: raw.publicDesc,
      provider: raw.executionType,
    }),
  });
export const outsideRegistrationOf = keptControllers(createOutsideRegistration);
