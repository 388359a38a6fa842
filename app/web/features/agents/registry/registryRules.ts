import { type AgentListingAction, agentListingAction, listingLabel } from '#web/features/agents/agentListing.ts';
import { agentStatus, type OwnAgent } from '#web/features/agents/ownAgents.ts';
import type { Question } from '#web/shared/commands/recordController.ts';
import { placeOf, type ThisComputer } from '#web/shared/connector/agentPlace.ts';
import { namesOf } from './agentPlaceTexts.ts';

const { draft, enabled, disabled, disabledByPlatform } = agentStatus;
const approved = 2;

const isListed = ({ listingReviewStatus, listingState }: OwnAgent) => listingReviewStatus === approved && listingState === 'listed';
const isInReview = ({ listingReviewStatus, listingState }: OwnAgent) =>
  listingReviewStatus === 1 || listingReviewStatus === 4 || listingState === 'reviewing';

/** The views of the user's agents. */
export const agentFilters = {
  all: { label: '全部', has: () => true },
  enabled: { label: '已启用', has: (agent) => agent.agentStatus === enabled },
  disabled: { label: '已停用', has: (agent) => agent.agentStatus === disabled || agent.agentStatus === disabledByPlatform },
  draft: { label: '草稿', has: (agent) => agent.agentStatus === draft },
  connected: { label: '本机已连接', has: (agent, computer) => placeOf(agent, computer).isConnected },
  listed: { label: '已上架', has: isListed },
  reviewing: { label: '审核中', has: isInReview },
  unlisted: { label: '未上架', has: (agent) => !isListed(agent) && !isInReview(agent) },
} satisfies Record<string, { readonly label: string; readonly has: (agent: OwnAgent, computer: ThisComputer) => boolean }>;

export type AgentStatusFilter = keyof typeof agentFilters;
export const agentFilterNames = Object.keys(agentFilters) as readonly AgentStatusFilter[];

export const filterAgents = (agents: readonly OwnAgent[], filter: AgentStatusFilter, computer: ThisComputer) =>
  agents.filter((agent) => agentFilters[filter].has(agent, computer));

export const agentFilterCounts = (agents: readonly OwnAgent[], computer: ThisComputer) =>
  Object.fromEntries(agentFilterNames.map((name) => [name, filterAgents(agents, name, computer).length])) as Record<
    AgentStatusFilter,
    number
  >;

/** An agent of an outside platform without its service there: it has nothing to offer yet. */
export const isUnbound = ({ isLocal, bindingId }: OwnAgent) => !isLocal && bindingId === '';

/** What the owner can do here with an agent's listing. Of an agent that the platform has disabled nothing is offered. */
export function registryListingAction(agent: OwnAgent): AgentListingAction | undefined {
  if (agent.agentStatus === disabledByPlatform) return undefined;
  const action = agentListingAction(agent.raw);
  if (action.kind !== 'create') return action;
  return isUnbound(agent) ? undefined : { ...action, label: '上架到市场' };
}

export const registryListingLabel = ({ raw }: OwnAgent): string => listingLabel(raw);

/** What its owner has to agree to before an agent is disabled; empty when nothing ends with it. */
export function disableQuestion(agent: OwnAgent, computer: ThisComputer): Question {
  // Whoever takes no more work can take it up again; what was broken off is lost.
  if (placeOf(agent, computer).isRunning) return ['当前电脑正在运行该智能体任务，停用将立即中止运行。确认停用？', '停用'];
  const atWork = agent.hostedDevices.filter(({ allowCommercial }) => allowCommercial);
  return [atWork.length > 0 ? `该智能体正在承接商业订单（${namesOf(atWork)}），停用后将停止接单。确认停用？` : ''];
}

/** Why an agent cannot be deleted now; empty when it can. */
export function agentDeleteBlock(agent: OwnAgent, computer: ThisComputer): string {
  const blocks: readonly (readonly [isBlocked: boolean, text: string])[] = [
    [!agent.id, '智能体编号缺失，请刷新后重试。'],
    [agent.agentStatus === disabledByPlatform, '平台停用的智能体不能删除。'],
    [agent.listingState === 'listed', '该智能体已上架到市场，请先下架后再删除。'],
    [agent.listingState === 'suspended', '该智能体的上架记录已被平台停用，暂不能删除。'],
    [isInReview(agent), '该智能体正在上架审核中，暂不能删除。'],
    [placeOf(agent, computer).isRunning, '当前电脑正在运行该智能体任务，请等待完成或先断开后再删除。'],
  ];
  return blocks.find(([isBlocked]) => isBlocked)?.[1] ?? '';
}
