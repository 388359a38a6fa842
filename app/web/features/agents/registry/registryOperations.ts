import { agentStatus, type OwnAgent, ownAgentsApi } from '#web/features/agents/ownAgents.ts';
import type { RegistryController } from '#web/features/agents/registryController.ts';
import { agentDeleteBlock, disableQuestion } from './registryRules.ts';

/** What the owner does with an agent's record and with its listing. */
export function registryOperations({ computer, perform, showProblem, disconnectHere }: RegistryController) {
  /** Whether the agent's record shows what was sent, for a lost answer. */
  const shows = (agent: OwnAgent, confirms: (now: OwnAgent | undefined) => boolean) => async () =>
    confirms((await ownAgentsApi.all()).find(({ id }) => id === agent.id)) || undefined;

  /** Takes an agent out of work, on the service and here. */
  const takeOut = (agent: OwnAgent, send: () => Promise<unknown>, confirms: (now: OwnAgent | undefined) => boolean) => ({
    send: () => send().then(() => disconnectHere(agent)),
    find: async () => (await shows(agent, confirms)()) && disconnectHere(agent),
  });

  return {
    async toggle(agent: OwnAgent) {
      const { id } = agent;
      if (!id) return;
      const command = { name: `toggle ${id}`, done: () => '', refused: '操作失败' };
      if (agent.agentStatus !== agentStatus.enabled) {
        const find = shows(agent, (now) => now?.agentStatus === agentStatus.enabled);
        return void (await perform({ ...command, send: () => ownAgentsApi.enable(id), find }));
      }
      const disable = () => ownAgentsApi.disable(id);
      await perform({
        ...command,
        asks: () => disableQuestion(agent, computer()),
        ...takeOut(agent, disable, (now) => now?.agentStatus !== agentStatus.enabled),
      });
    },

    async setListed(agent: OwnAgent, kind: 'publish' | 'delist') {
      const { listingId } = agent;
      if (!listingId) return;
      await perform({
        name: `${kind} ${listingId}`,
        send: () => ownAgentsApi.setListed(listingId, kind),
        find: shows(agent, (now) => now?.listingState === (kind === 'publish' ? 'listed' : 'delisted')),
        done: () => (kind === 'publish' ? '已上架到智能体市场。' : '已下架，已有服务订单不受影响。'),
        refused: '操作失败',
      });
    },

    async remove(agent: OwnAgent) {
      const { id, displayName } = agent;
      const name = `remove ${id}`;
      const block = () => agentDeleteBlock(agent, computer());
      if (block() || !id) return showProblem(name, block());
      // It may have begun to work while the question stood there.
      const removeIdle = async () => {
        if (block()) throw new Error(block());
        await ownAgentsApi.remove(id);
      };
      await perform({
        name,
        asks: () => [`确认删除智能体「${displayName}」？删除后不可恢复，并会断开本机连接与接单托管，历史订单记录不受影响。`, '删除智能体'],
        ...takeOut(agent, removeIdle, (now) => now === undefined),
        done: () => `已删除智能体「${displayName}」。`,
        refused: '删除失败，请重试',
      });
    },
  };
}
