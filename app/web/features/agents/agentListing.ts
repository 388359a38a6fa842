import { pickText, type Row } from '#web/shared/api/answerReaders.ts';

export interface AgentListingAction {
  /** `publish` and `delist` are sent for the listing, `create` and `resubmit` lead to its editor. */
  readonly kind: 'suspended' | 'resubmit' | 'delist' | 'publish' | 'reviewing' | 'create';
  readonly label: string;
  readonly disabled: boolean;
}

interface ListingState {
  readonly label: string;
  /** What the owner can do next. */
  readonly action: AgentListingAction;
}

/** How the work of an agent stands on its way to the market. */
const listingStates = {
  none: { label: '未上架', action: { kind: 'create', label: '上架服务', disabled: false } },
  suspended: { label: '平台停用', action: { kind: 'suspended', label: '平台已停用', disabled: true } },
  rejected: { label: '审核未通过', action: { kind: 'resubmit', label: '修改并送审', disabled: false } },
  unsent: { label: '待提交审核', action: { kind: 'reviewing', label: '审核中', disabled: true } },
  reviewing: { label: '审核中', action: { kind: 'reviewing', label: '审核中', disabled: true } },
  approved: { label: '审核通过 · 待上架', action: { kind: 'publish', label: '上架', disabled: false } },
  delisted: { label: '已下架', action: { kind: 'publish', label: '上架', disabled: false } },
  listed: { label: '已上架', action: { kind: 'delist', label: '下架', disabled: false } },
} as const satisfies Readonly<Record<string, ListingState>>;

function listingStateOf(agent: Row): ListingState {
  const [review, state] = [Number(agent.listingReviewStatus), pickText(agent, 'listingState')];
  if (state === 'suspended') return listingStates.suspended;
  if (!pickText(agent, 'listingId')) return listingStates.none;
  if (review === 3) return listingStates.rejected;
  if (review === 1 || review === 4) return listingStates.reviewing;
  if (review !== 2) return listingStates.unsent;
  return state === 'listed' || state === 'delisted' ? listingStates[state] : listingStates.approved;
}

/** Whatever became of its listing, an agent that the platform has disabled is offered to nobody. */
const isDisabled = (agent: Row) => Number(agent.agentStatus) === 3;

export const agentListingAction = (agent: Row): AgentListingAction =>
  isDisabled(agent) ? { kind: 'suspended', label: '平台停用', disabled: true } : listingStateOf(agent).action;

export const agentListingLabel = (agent: Row): string => (isDisabled(agent) ? '平台停用' : listingLabel(agent));

/** How the listing itself stands, whatever became of its agent. */
export const listingLabel = (agent: Row): string => listingStateOf(agent).label;
