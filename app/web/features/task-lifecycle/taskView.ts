import { pickNumber, type Row } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { isFinalConfirmable } from './closure.ts';
import type { FormalNode, TaskDetail, TaskDetailNode, TaskTerms } from './taskRecords.ts';
import { DeliverableStates, EndedStates, FundedStates, isArchivedProject, PrePublishStates, workflowStateOf } from './taskRules.ts';
import { type ClaimStrategy, claimStrategyOf } from './taskStates.ts';

/** What was read of a task in the market. */
export interface MarketPage {
  readonly view: 'market';
  readonly detail: TaskDetail;
  /** The nodes of the task that the viewer owns. */
  readonly mineNodes: readonly FormalNode[];
  /** Of those that the viewer, as its publisher, has to review or has reviewed: what the task itself leaves open. */
  readonly reviewNodes: readonly FormalNode[];
  readonly terms?: TaskTerms | undefined;
  /** Whether the publisher can confirm the task as a whole; read only when that comes next. */
  readonly finalGate?: Row | undefined;
  /** Names what could not be read. The actions that depend on it are missing. */
  readonly nextStepError: string;
}

/** What the viewer has to do next, or that others have to; for everybody else the way in which the task is taken. */
export type NextStep = 'final' | 'rating' | 'deliver' | 'review' | 'waiting' | ClaimStrategy;

export type TaskView = Readonly<ReturnType<typeof viewTask>>;

/** What follows from the service's records for this viewer. */
export function viewTask(taskId: BusinessId, { detail, mineNodes, reviewNodes, finalGate, terms }: MarketPage, viewerId: string) {
  const state = workflowStateOf(detail);
  const isPublisher = viewerId !== '' && viewerId === detail.publisherUserId;
  const isPrivate = detail.taskMode === 'private_project';
  const hasEnded = EndedStates.has(state);
  const strategy = claimStrategyOf(detail.claimStrategy);
  const nodes = detail.decomposeDraftNodes.map((node) => withRows(node, rowOf(taskId, node, reviewNodes), rowOf(taskId, node, mineNodes)));
  const ownNodes = nodes.filter((node) => rowOf(taskId, node, mineNodes));
  /** What the viewer does, or has others do: what is in work, and what waits for its review. */
  const concerned = isPublisher ? nodes : ownNodes;
  const inWork = hasEnded ? [] : concerned.filter(({ workflowState }) => DeliverableStates.has(workflowState));
  const delivered = hasEnded ? [] : concerned.filter(({ appNodeId, workflowState }) => appNodeId && workflowState === 'submitted');
  const toDeliver = isPublisher ? [] : inWork;
  const toReview = isPublisher ? delivered : [];
  const participates = isPublisher || detail.wholeDelivery.viewerRole === 'provider' || ownNodes.length > 0;

  const claimableCount = nodes.filter(({ nodeClaimable, appNodeId }) => nodeClaimable && appNodeId).length;
  /** Both sides can add to what the platform decides by. */
  const openDisputeId =
    participates && state === 'arbitration'
      ? detail.wholeDelivery.disputeId
      : ((isPublisher ? nodes : ownNodes).find(({ workflowState }) => workflowState === 'arbitration')?.activeDisputeId ?? '');

  function nextStep(): NextStep {
    if (isPublisher && !isPrivate && state === 'pending_acceptance') return 'final';
    if (participates && (state === 'accepted' || state === 'completed_with_dispute')) return 'rating';
    if (toDeliver.length > 0 || detail.wholeDelivery.canSubmit) return 'deliver';
    if (toReview.length > 0 || detail.wholeDelivery.canReview) return 'review';
    const hasAllThereIs = ownNodes.length > 0 && claimableCount === 0;
    const isWaiting = isPublisher || detail.wholeDelivery.viewerRole === 'provider' || delivered.length > 0;
    return isWaiting || openDisputeId || hasAllThereIs ? 'waiting' : strategy;
  }

  return {
    taskId,
    detail,
    state,
    isPublisher,
    isPrivate,
    hasEnded,
    isArchived: isArchivedProject(detail.taskMode, state),
    isPrePublish: PrePublishStates.has(detail.workflowState),
    strategy,
    nodes,
    ownNodes,
    inWork,
    delivered,
    toDeliver,
    toReview,
    claimableCount,
    /** Nobody has taken them yet, whoever could. */
    freeCount: nodes.filter(({ workflowState, withdrawn }) => workflowState === 'open_pool' && !withdrawn).length,
    openDisputeId,
    wholeTaskClaimable: strategy === 'whole_task' && detail.poolClaimable,
    /** Nodes of a task that is taken whole came back to the market one by one. */
    wholeTaskSplit: strategy === 'whole_task' && nodes.some(({ singleNodeClaimable }) => singleNodeClaimable),
    nextStep: nextStep(),
    finalReady: isFinalConfirmable(finalGate),
    settledNodes: {
      count: pickNumber(finalGate ?? {}, 'settledNodeCount') ?? 0,
      of: pickNumber(finalGate ?? {}, 'nodeTotal') ?? nodes.length,
    },
    reviewGatePassed: detail.publishReviewStatus === 2,
    fundingGatePassed: detail.paymentStatus === 1 || FundedStates.has(state),
    terms,
  };
}

const rowOf = (taskId: BusinessId, { appNodeId }: TaskDetailNode, rows: readonly FormalNode[]) =>
  rows.find((row) => row.taskId === taskId && row.id !== '' && row.id === appNodeId);

/** What the viewer's own lists tell of a node holds before what the task does. */
const withRows = (node: TaskDetailNode, review: FormalNode | undefined, own: FormalNode | undefined): TaskDetailNode => ({
  ...node,
  workflowState: review?.workflowState || own?.workflowState || node.workflowState,
  activeDisputeId: review?.activeDisputeId || own?.activeDisputeId || node.activeDisputeId,
  settlement: review?.settlement ?? own?.settlement ?? node.settlement,
});
