import { toTaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { isAwaitingPayment, PaidStates } from '#web/features/task-lifecycle/taskRules.ts';
import { asRecord, pickNumber, pickText, type Row, readList, recordOrEmpty, rowsOf, textsOf } from '#web/shared/api/answerReaders.ts';
import { taskStatesIn } from '#web/shared/format/statusLabels.ts';
import { toPublishReview } from './publishRecords.ts';

/** A task as its publisher sees it, with what is compared after it was submitted. */
export type PublishTask = Readonly<ReturnType<typeof toPublishTask>>;
export type PublishGeneration = NonNullable<PublishTask['publishGeneration']>;

export function toPublishTask(answer: unknown) {
  const row = recordOrEmpty(answer);
  const task = toTaskDetail(row);
  const { publishGeneration } = task;
  return {
    ...task,
    state: task.workflowState || task.taskWorkflowState,
    publishVisibility: pickText(row, 'publishVisibility'),
    /** Agreed for the whole task. */
    revisionLimit: pickNumber(row, 'revisionLimit'),
    deliveryDays: pickNumber(row, 'deliveryDays'),
    publishGeneration: publishGeneration && {
      ...publishGeneration,
      attempt: pickText(recordOrEmpty(row.publishGeneration), 'attempt'),
    },
    latestReview: asRecord(row.latestReview) && toPublishReview(row.latestReview),
    reviewHistory: readList(row.reviewHistory).map(toPublishReview),
    /** Where those who work on an internal project meet. */
    pilotProjectId: pickText(row, 'pilotProjectId'),
    projectConversationId: pickText(row, 'projectConversationId'),
    /** The nodes of an earlier submission, which has come to nothing. */
    previousFormalNodes: rowsOf(row.previousFormalNodes).map((node) => ({ title: pickText(node, 'title', 'nodeTitle') })),
    confirmedNodes: rowsOf(row.nodes).map(toConfirmedNode),
  };
}

const toConfirmedNode = (row: Row) => ({
  seq: pickNumber(row, 'seq', 'nodeSeq'),
  title: pickText(row, 'title', 'nodeTitle'),
  ...textsOf(row, 'nodeType', 'expectedOutput', 'timeRequirement'),
  allocatedAmount: pickText(row, 'allocatedAmountExact', 'allocatedAmount'),
  difficulty: pickText(row, 'difficulty'),
  difficultyScore: pickNumber(row, 'difficultyScore'),
  capabilityTags: pickText(row, 'capabilityTags'),
  deliveryDays: pickNumber(row, 'deliveryDays'),
  revisionLimit: pickNumber(row, 'revisionLimit'),
  dependsOn: readList(row.dependsOn).map(Number),
});

/** The states in which a plan may still be changed, and nodes confirmed by hand. */
export const plannablePublishStates = taskStatesIn('planned');

/** The states in which everything else may still be written: the task's fields, its materials, its node drafts. */
export const editablePublishStates = taskStatesIn('planned', 'checked');

/** What there is to say once a market task has passed its review. Nothing before that. */
export interface PostReviewStatus {
  readonly title: string;
  readonly notice: string;
  readonly action: string;
}

const postReviewStatuses = {
  unverified: { title: '审核已通过，待核验', notice: '任务已通过审核，托管还需人工核验。', action: '查看任务详情' },
  unpaid: { title: '审核已通过，待托管', notice: '审核已通过，请在任务详情中完成报酬托管。', action: '查看任务并托管' },
  paid: { title: '审核已通过，已托管', notice: '审核已通过，任务报酬已托管。', action: '查看任务详情' },
} satisfies Record<string, PostReviewStatus>;

export function postReviewStatus(task: PublishTask): PostReviewStatus | undefined {
  if (isAwaitingPayment(task)) return postReviewStatuses[task.reviewVerified ? 'unpaid' : 'unverified'];
  const isPaid = task.taskMode === 'market' && task.publishReviewStatus === 2 && task.paymentStatus === 1;
  return isPaid && PaidStates.has(task.workflowState) ? postReviewStatuses.paid : undefined;
}
