import { disconnectHostedSession, disconnectLocalSession } from '#web/shared/connector/localSessions.ts';
import { agentStatus, type OwnAgent, ownAgentsApi } from './ownAgents.ts';
import type { OperationScope, RegistryFrame } from './registryFrame.ts';
import { agentDeleteBlock, disableQuestion } from './registryRules.ts';

/** What the owner does with an agent's record and with its listing. */
export function registryOperations({ userId, computer, readAgain, refresh, operate, change }: RegistryFrame) {
  /** The service does not reach the connector, which would go on running the agent. */
  const letGoHere = async ({ id, isLocal }: OwnAgent, { tried }: OperationScope) => {
    if (!isLocal) return;
    await tried(disconnectLocalSession(userId, id));
    await tried(disconnectHostedSession(id, userId));
  };

  return {
    async toggle(agent: OwnAgent) {
      const { id } = agent;
      if (!id) return;
      const isEnabled = agent.agentStatus === agentStatus.enabled;
      const { localRunningIds } = computer();
      const question = isEnabled ? disableQuestion(agent, localRunningIds) : '';
      await operate({
        fallback: '操作失败',
        // Whoever takes no more work can take it up again; what was broken off is lost.
        ...(question && { question, finalAct: localRunningIds.has(id) ? '停用' : '' }),
        async act(scope) {
          await scope.done(isEnabled ? ownAgentsApi.disable(id) : ownAgentsApi.enable(id));
          if (isEnabled) await letGoHere(agent, scope);
          await refresh();
          return undefined;
        },
      });
    },

    async setListed({ listingId }: OwnAgent, kind: 'publish' | 'delist') {
      if (!listingId) return;
      await operate({
        fallback: '操作失败',
        async act({ done }) {
          await done(ownAgentsApi.setListed(listingId, kind));
          await refresh();
          return kind === 'publish' ? '已上架到智能体市场。' : '已下架，已有服务订单不受影响。';
        },
      });
    },

    async remove(agent: OwnAgent) {
      const { id, displayName } = agent;
      const error = agentDeleteBlock(agent, computer().localRunningIds);
      if (error) change({ error, notice: '' });
      if (error || !id) return;
      await operate({
        fallback: '删除失败，请重试',
        question: `确认删除智能体「${displayName}」？删除后不可恢复，并会断开本机连接与接单托管，历史订单记录不受影响。`,
        finalAct: '删除智能体',
        async act(scope) {
          await scope.done(ownAgentsApi.remove(id));
          await letGoHere(agent, scope);
          await readAgain();
          return `已删除智能体「${displayName}」。`;
        },
      });
    },
  };
}
