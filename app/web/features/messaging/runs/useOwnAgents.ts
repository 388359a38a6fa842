import { useMemo } from 'react';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { cachedForAccount, invalidateAccountCache } from '#web/shared/session/accountCache.ts';
import { privateRunApi } from './privateRunApi.ts';
import { checkRunTarget, isCallableAgent, type PrivateAgent } from './privateRuns.ts';

const listKey = 'own-agents';
const listLifeMs = 30_000;

/** What is known of them has changed. */
export const forgetOwnAgents = () => invalidateAccountCache(listKey);

const listFault = '无法读取我的智能体，请刷新重试';
const requestedFault = '无法读取指定的智能体，请确认配置可用且属于当前账号后重试';

/** The agents that the user can call, and among them the one that the page was opened for. Read again when the user is about to choose. */
export function useOwnAgents(requestedId: string, isChoosing: boolean) {
  const list = useLatestRead(readAgents, [isChoosing], { fallback: listFault, keepOld: true });
  const requested = useLatestRead(() => findAgent(requestedId), [requestedId], { fallback: requestedFault });
  const agents = useMemo(() => {
    const own = (list.data ?? []).filter(isCallableAgent);
    const further = requested.data;
    return further && !own.some(({ id }) => id === further.id) ? [...own, further] : own;
  }, [list.data, requested.data]);
  return {
    agents,
    names: useMemo(() => [...(list.data ?? []), ...agents].map(({ displayName }) => displayName), [list.data, agents]),
    agentsLoaded: list.data !== undefined && !requested.isReading,
    error: (requested.error && requestedFault) || (list.error && !isChoosing ? listFault : ''),
  };
}

const readAgents = () => cachedForAccount(listKey, privateRunApi.getAgents, listLifeMs);

async function findAgent(requestedId: string): Promise<PrivateAgent | undefined> {
  if (!requestedId) return undefined;
  const listed = (await readAgents().catch(() => [])).find(({ id }) => id === requestedId);
  const agent = listed ?? (await privateRunApi.getAgent(checkRunTarget(requestedId)));
  if (agent.id !== requestedId || !isCallableAgent(agent)) throw new Error('该智能体不可调用或不属于当前账号');
  return agent;
}
