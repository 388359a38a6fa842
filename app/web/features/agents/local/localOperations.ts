import type { AgentConfig } from '#web/features/agents/registry/agentConfig.ts';
import { placeOf } from '#web/features/agents/registry/agentPlace.ts';
import { agentStatus, type OwnAgent, ownAgentsApi, toOwnAgent } from '#web/features/agents/registry/ownAgents.ts';
import type { OperationScope, RegistryFrame } from '#web/features/agents/registry/registryFrame.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { failureText } from '#web/shared/commands/failure.ts';
import { connectLocalAgent, type LocalConnectResult, openCommercialHosting, testLocalModel } from '#web/shared/connector/agentFlows.ts';
import { disconnectHostedSession, disconnectLocalSession, setHostedScope } from '#web/shared/connector/localSessions.ts';
import { createSetupSaver } from './saveSetup.ts';
import { newSetupForm, type SetupForm, setupFormOf } from './setupForm.ts';

type KnownAgent = OwnAgent & { readonly id: BusinessId };
const isKnown = (agent: OwnAgent): agent is KnownAgent => agent.id !== '';
/** The connector takes an agent as the service gave it. */
const recordOf = ({ raw, id, declaredAuthMode }: KnownAgent) => ({ ...raw, id, declaredAuthMode });

interface Flow<Result> {
  readonly fallback: string;
  readonly run: (signal: AbortSignal, assertCurrent: () => void, stage: (text: string) => void) => Promise<Result>;
}

/** What binds an agent to this computer. */
export function localOperations({ userId, getState, computer, readAgain, operate, change }: RegistryFrame) {
  let cancelFlow = (_reason: Error) => {};
  const save = createSetupSaver();
  /** What was typed into a setup that was closed or left for another one. */
  const drafts = new Map<string, SetupForm>();

  /** Runs what may take minutes: the agent's card says what is waited for, lets the user cancel it, and says in the end why it has failed. */
  async function follow<Result>(agent: KnownAgent, { signal, alive }: OperationScope, flow: Flow<Result>): Promise<Result | undefined> {
    const cancelled = new AbortController();
    cancelFlow = (reason) => cancelled.abort(reason);
    change({ connectingId: agent.id });
    const assertCurrent = () => {
      if (!alive()) throw new Error('连接已取消');
    };
    const stage = (text: string) => {
      if (alive()) change({ stage: text });
    };
    try {
      const result = await flow.run(AbortSignal.any([signal, cancelled.signal]), assertCurrent, stage);
      return alive() ? result : undefined;
    } catch (failure) {
      if (alive()) change({ rowError: { agentId: agent.id, text: failureText(failure, flow.fallback) } });
      return undefined;
    } finally {
      if (alive()) change({ connectingId: undefined, stage: '' });
    }
  }

  async function connect(agent: KnownAgent, scope: OperationScope) {
    const result = await follow(agent, scope, {
      fallback: '本机连接失败',
      run: (signal, assertCurrent, stage) => connectLocalAgent(recordOf(agent), userId, signal, assertCurrent, { stage }),
    });
    if (!result) return undefined;
    await readAgain();
    change({ setup: undefined });
    return connectedText(agent, result);
  }

  /** The phone's way to the agent ends with the agent's session here. */
  async function disconnect({ id }: KnownAgent, { done, tried }: OperationScope, deviceId: string) {
    await done(disconnectLocalSession(userId, id));
    await tried(disconnectHostedSession(id, userId));
    await tried(ownAgentsApi.release(id, deviceId));
  }

  /** Only what the last reading shows is claimed: the calls that end the phone's way here may have failed. */
  function assertGone(gone: readonly OwnAgent[], deviceId: string) {
    const { agents = [], readError } = getState();
    if (readError) throw new Error('断开请求已发出，但没有读到最新状态，请刷新后核对。');
    const bound = agents.filter((agent) => {
      const { isConnected, isHosted } = placeOf(agent, { ...computer(), deviceId });
      return (isConnected || isHosted) && gone.some(({ id }) => id === agent.id);
    });
    const names = bound.map(({ displayName }) => `「${displayName}」`);
    if (names.length > 0) throw new Error(`${names.join('、')}与当前电脑的连接还没有全部断开。请重新连接本机，再断开一次。`);
  }

  const ifKnown = (act: (agent: KnownAgent) => Promise<void>) => async (agent: OwnAgent) => {
    if (isKnown(agent)) await act(agent);
  };

  return {
    cancelFlow: () => cancelFlow(new Error('已取消连接，可调整配置后重试。')),

    connect: ifKnown((agent) => operate({ fallback: '本机连接失败', act: (scope) => connect(agent, scope) })),

    disconnect: ifKnown(async (agent) => {
      const { deviceId, localRunningIds } = computer();
      await operate({
        fallback: '断开本机连接失败',
        ...(localRunningIds.has(agent.id) && {
          question: '当前电脑正在运行该智能体任务，断开本机将立即中止运行。不会影响其他电脑。确认断开？',
          finalAct: '断开本机',
        }),
        async act(scope) {
          await disconnect(agent, scope, deviceId);
          await readAgain();
          assertGone([agent], deviceId);
          return `已断开当前电脑与「${agent.displayName}」的本机及手机远程控制连接。`;
        },
      });
    }),

    async disconnectAll(agents: readonly OwnAgent[]) {
      const { deviceId, localRunningIds } = computer();
      const known = agents.filter(isKnown);
      if (known.length === 0) return;
      const running = known.filter(({ id }) => localRunningIds.has(id)).length;
      const warning = running > 0 ? `其中 ${running} 个正在运行任务，断开将立即中止运行。` : '';
      await operate({
        fallback: '部分本机连接关闭失败，请重试',
        question: `断开当前电脑的 ${known.length} 个本地智能体连接？${warning}不会影响其他电脑上的连接。`,
        async act(scope) {
          for (const agent of known) await disconnect(agent, scope, deviceId);
          await readAgain();
          assertGone(known, deviceId);
          return '当前电脑的本地与手机远程控制连接已全部断开。';
        },
      });
    },

    testModel: ifKnown((agent) =>
      operate({
        fallback: '模型测试失败',
        async act(scope) {
          const result = await follow(agent, scope, {
            fallback: '模型测试失败',
            run: (signal, assertCurrent, stage) => testLocalModel(recordOf(agent), userId, signal, assertCurrent, { stage }),
          });
          return result && `模型连通性测试通过（${result.model}，耗时 ${(result.latencyMs / 1000).toFixed(1)}s）。`;
        },
      }),
    ),

    openHosting: ifKnown(async (agent) => {
      const { localConnectedIds, hostedConnectedIds } = computer();
      await operate({
        fallback: '开启托管失败',
        async act(scope) {
          const result = await follow(agent, scope, {
            fallback: '开启托管失败',
            run: (signal, assertCurrent, stage) =>
              openCommercialHosting(agent.id, signal, assertCurrent, {
                authMode: agent.declaredAuthMode,
                userId,
                testModel: !localConnectedIds.has(agent.id),
                upgradeExisting: hostedConnectedIds.has(agent.id),
                stage,
              }),
          });
          if (!result) return undefined;
          await readAgain();
          return `已在当前电脑开启「${agent.displayName}」商业接单托管，可接收商业订单、AI 节点派活与手机远程调用。`;
        },
      });
    }),

    closeHosting: ifKnown(async (agent) => {
      const { id, displayName } = agent;
      const { deviceId, localConnectedIds } = computer();
      const staysWithinReach = localConnectedIds.has(id) && deviceId !== '';
      await operate({
        fallback: '关闭本机托管失败',
        question: '关闭当前电脑的商业接单托管？若本机仍保持连接，手机 App 远程控制将继续保持在线，仅停止承接对外商业单。',
        async act({ done, tried }) {
          if (staysWithinReach) {
            await done(ownAgentsApi.endCommercialWork(id, deviceId));
            await tried(setHostedScope(id, false, userId));
          } else {
            await tried(disconnectHostedSession(id, userId));
            await done(ownAgentsApi.release(id, deviceId));
          }
          await readAgain();
          if (computer().commercialHostedIds.has(id)) throw new Error('平台已停止向本机派单，但本机还没有关闭托管，请重试。');
          return staysWithinReach
            ? `已关闭当前电脑对「${displayName}」的商业接单托管，手机 App 远程控制仍保持在线。`
            : `已关闭当前电脑对「${displayName}」的接单托管。`;
        },
      });
    }),

    /** Without an agent it is about a new one. */
    openSetup(agent?: OwnAgent) {
      if (getState().operation) return;
      const form = agent ? setupFormOf(agent) : newSetupForm();
      const draft = drafts.get(form.id ?? '');
      change({ error: '', rowError: undefined, setup: draft?.revision === form.revision ? draft : form });
    },
    closeSetup: () => change({ setup: undefined }),
    editSetup(field: keyof AgentConfig, value: string) {
      const { setup } = getState();
      if (!setup) return;
      const edited = { ...setup, config: { ...setup.config, [field]: value } };
      drafts.set(setup.id ?? '', edited);
      change({ setup: edited });
    },
    /** Saves the configuration and connects its agent in one go. */
    async submitSetup() {
      const { setup } = getState();
      if (!setup) return;
      await operate({
        fallback: '保存失败',
        async act(scope) {
          const saved = toOwnAgent((await save(setup, scope.done)).raw);
          drafts.delete(setup.id ?? '');
          change({ setup: setupFormOf(saved) });
          void readAgain();
          if (!isKnown(saved)) return undefined;
          if (saved.agentStatus !== agentStatus.enabled) await scope.done(ownAgentsApi.enable(saved.id));
          return connect(saved, scope);
        },
      });
    },
  };
}

function connectedText({ displayName, codexModel }: OwnAgent, { model, remoteReady, remoteError }: LocalConnectResult): string {
  const connected = `当前电脑已连接「${displayName}」（${model || codexModel}），`;
  return remoteReady
    ? `${connected}本机可用且手机 App 已同步可远程控制（未开启公开商业接单）。`
    : `${connected}但手机 App 远程状态暂未同步（${remoteError || '请检查网络连接'}）。`;
}
