import { type TaskState, taskStatesIn } from '#web/shared/format/statusLabels.ts';
import type { FormalNode, TaskDetail } from './taskRecords.ts';
import type { NodeState } from './taskStates.ts';

/**
 * What a task and its nodes allow as they stand: when the reward is paid, when work is delivered, reviewed and disputed, and when it is all
 * over. How far a task is in each of its states stands in `statusLabels.ts`.
 */

/** How a task stands for those who work on it. While it is reviewed once more, `workflowState` alone tells so. */
export const workflowStateOf = ({ taskWorkflowState, workflowState }: TaskDetail): string => taskWorkflowState || workflowState;

// Until it is approved.

export const PrePublishStates = taskStatesIn('planned', 'submitted');
export const DraftStates = taskStatesIn('planned', 'checked', 'submitted');

export type OwnerDraftStage = 'draft' | 'reviewing' | 'rejected';

export function ownerDraftStage(state: string, reviewStatus: number | undefined): OwnerDraftStage {
  if (state === 'pending_publish_review') return 'reviewing';
  return reviewStatus === 3 ? 'rejected' : 'draft';
}

// Its reward.

export const UnpaidStates = taskStatesIn('unpaid');

/** Paid, and still open: nodes that are added now are paid by an order of their own. */
const openStates = taskStatesIn('open');

/** The reward is in escrow, whatever the payment status says. */
export const FundedStates = taskStatesIn('open', 'confirming', 'accepted', 'disputed');

/** In these states a task shows that its first order was booked. */
const bookedStates = taskStatesIn('open', 'accepted', 'paidOut');

/** The reward is in escrow or was paid out, and nobody disputes it. */
export const PaidStates = taskStatesIn('open', 'confirming', 'accepted', 'paidOut', 'settled');

/** Approved, and waiting for its reward. */
export const isAwaitingPayment = ({
  taskMode,
  workflowState,
  taskWorkflowState,
  publishReviewStatus,
  paymentStatus,
}: TaskDetail): boolean =>
  taskMode !== 'private_project' &&
  UnpaidStates.has(workflowState || taskWorkflowState) &&
  publishReviewStatus === 2 &&
  paymentStatus !== 1;

/** The reward can be paid: the review has been verified, too. */
export const isAwaitingFirstEscrow = (task: TaskDetail): boolean =>
  isAwaitingPayment(task) && task.taskMode === 'market' && task.reviewVerified;

export const isFirstEscrowConfirmed = ({ paymentStatus, publishReviewStatus, reviewVerified, workflowState }: TaskDetail): boolean =>
  paymentStatus === 1 && publishReviewStatus === 2 && reviewVerified && bookedStates.has(workflowState);

export const canSupplementEscrow = (task: TaskDetail): boolean =>
  !isPrivate(task) && task.paymentStatus === 1 && openStates.has(workflowStateOf(task));

/** Nodes came to it after its reward was paid. Until theirs is paid too, they have no number under which anybody could take them. */
export const isSupplementDue = (task: TaskDetail): boolean =>
  canSupplementEscrow(task) && task.decomposeDraftNodes.some(({ appNodeId }) => !appNodeId);

// Its nodes.

/** In these states a node waits for its owner. */
export const DeliverableStates: ReadonlySet<string> = new Set<NodeState>(['pending', 'running', 'revision_requested']);

/** Only delivered work can be disputed, and only before it is paid. */
export const DisputableStates: ReadonlySet<string> = new Set<NodeState>(['submitted', 'revision_requested', 'pending_human_review']);

interface WorkedNode {
  readonly task: TaskDetail;
  readonly node: FormalNode;
}

export const canDeliverNode = ({ task, node }: WorkedNode, actor: string): boolean =>
  node.ownerUserId === actor && task.publisherUserId !== actor && DeliverableStates.has(node.workflowState) && isUnderWay(task);

export const canReviewNode = ({ task, node }: WorkedNode, actor: string): boolean =>
  task.publisherUserId === actor && node.workflowState === 'submitted' && !node.activeDisputeId && isUnderWay(task);

/** Whether its nodes are delivered and reviewed now. A private project has neither review nor escrow. */
function isUnderWay(task: TaskDetail): boolean {
  const isPublished = isPrivate(task) || (task.publishReviewStatus === 2 && task.paymentStatus === 1);
  return isPublished && isOpen(task, ['in_progress', 'reviewing']);
}

// A task without nodes, which one provider delivers whole.

interface WholeTask {
  readonly task: TaskDetail;
}

export const isWholePublisher = ({ publisherUserId, wholeDelivery: { viewerRole } }: TaskDetail, actor: string): boolean =>
  viewerRole === 'publisher' && publisherUserId === actor;

export const isWholeProvider = ({ wholeDelivery: { viewerRole, providerUserId } }: TaskDetail, actor: string): boolean =>
  viewerRole === 'provider' && providerUserId === actor;

export function canSubmitWholeDelivery({ task }: WholeTask, actor: string): boolean {
  const { canSubmit, state, disputeState } = task.wholeDelivery;
  const isDisputed = disputeState !== '' && !ClosedDisputeStates.has(disputeState);
  return isWholeProvider(task, actor) && canSubmit && state === 'claimed' && !isDisputed && isOpen(task, ['escrow_paid', 'in_progress']);
}

export function canReviewWholeDelivery({ task }: WholeTask, actor: string): boolean {
  const { canReview, state, submitNo = 0 } = task.wholeDelivery;
  const isWaiting = canReview && state === 'submitted' && submissionOf(task, submitNo)?.status === 1;
  // A private project stays under way while it is reviewed.
  return isWholePublisher(task, actor) && isWaiting && isOpen(task, isPrivate(task) ? ['in_progress', 'reviewing'] : ['reviewing']);
}

/** A dispute brought it to its end: nobody has accepted it. */
export const isWholeDecided = ({ state, disputeState }: TaskDetail['wholeDelivery']): boolean =>
  state === 'accepted' && disputeState === 'resolved';

export const submissionOf = ({ wholeDelivery }: TaskDetail, version: number) =>
  wholeDelivery.submissions.find(({ submitNo }) => Number(submitNo) === version);

// Its end.

/** The task ended before it was done: nobody works on it any more. */
export const EndedStates = taskStatesIn('ended');

export const ClosedDisputeStates: ReadonlySet<string> = new Set(['resolved', 'withdrawn']);

export const isArchivedProject = (mode: string, state: string): boolean => mode === 'private_project' && state === 'internal_completed';

const isPrivate = ({ taskMode }: TaskDetail) => taskMode === 'private_project';

const isOpen = (task: TaskDetail, states: readonly TaskState[]) =>
  task.status !== 4 && states.some((state) => state === workflowStateOf(task));
