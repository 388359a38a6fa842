import { pickText, type Row } from '#web/shared/api/answerReaders.ts';

export interface AgentListingAction {
  /** `publish` and `delist` are sent for the listing, `create` and `resubmit` lead to its editor. */
  readonly kind: 'suspended' | 'resubmit' | 'delist' | 'publish' | 'reviewing' | 'create';
  readonly label: string;
  readonly disabled: boolean;
}

const standingOf = (agent: Row) => ({
  isDisabled: Number(agent.agentStatus) === 3,
  hasListing: pickText(agent, 'listingId') !== '',
  review: Number(agent.listingReviewStatus),
  state: pickText(agent, 'listingState'),
});

/** What the owner can do next with an agent's listing. */
export function agentListingAction(agent: Row): AgentListingAction {
  const { isDisabled, hasListing, review, state } = standingOf(agent);
  const action = (kind: AgentListingAction['kind'], label: string, disabled = false) => ({ kind, label, disabled });
  if (isDisabled) return action('suspended', '平台停用', true);
  if (!hasListing) return action('create', '上架服务');
  if (state === 'suspended') return action('suspended', '平台已停用', true);
  if (review === 3) return action('resubmit', '修改并送审');
  if (review !== 2) return action('reviewing', '审核中', true);
  return state === 'listed' ? action('delist', '下架') : action('publish', '上架');
}

const approvedLabels = new Map([
  ['listed', '已上架'],
  ['delisted', '已下架'],
]);

export function agentListingLabel(agent: Row): string {
  const { isDisabled, hasListing, state } = standingOf(agent);
  if (isDisabled) return '平台停用';
  return hasListing || state === 'suspended' ? listingLabel(agent) : '未上架';
}

/** How the listing itself stands, whatever became of its agent. */
export function listingLabel(agent: Row): string {
  const { review, state } = standingOf(agent);
  if (state === 'suspended') return '平台停用';
  if (review === 3) return '审核未通过';
  if (review === 1 || review === 4) return '审核中';
  return review === 2 ? (approvedLabels.get(state) ?? '审核通过 · 待上架') : '待提交审核';
}
