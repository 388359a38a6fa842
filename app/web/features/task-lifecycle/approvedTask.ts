import { asRecord, exactText, pickFlag, pickNumber, pickText, type Row, recordOrEmpty, rowsOf } from '#web/shared/api/answerReaders.ts';
import { toId } from './taskRecords.ts';

/**
 * A task whose wording can still be changed though it has passed its review. Its texts are taken to the letter, because they are compared
 * with what was written.
 */
export type ApprovedTask = Readonly<ReturnType<typeof toApprovedTask>>;
/** What an edit begins with. */
export type ApprovedEditBase = Readonly<ReturnType<typeof toBase>>;
export type ApprovedEditForm = Readonly<ReturnType<typeof toForm>>;
export type ApprovedNodeTexts = ApprovedEditForm['nodes'][number];

export function toApprovedTask(answer: unknown) {
  const row = recordOrEmpty(answer);
  const edit = recordOrEmpty(row.approvedEdit);
  const review = asRecord(row.latestReview);
  const taskId = toId(row.id, row.taskId);
  const ownerUserId = toId(row.ownerUserId, row.publisherUserId);
  return {
    taskId,
    ownerUserId,
    workflowState: pickText(row, 'workflowState', 'taskWorkflowState'),
    /** The service lets just these texts be changed. */
    isEditable:
      pickFlag(row, 'canEditApprovedTask') === true &&
      pickFlag(edit, 'canEdit') === true &&
      String(edit.allowedFields) === 'title,description,acceptanceStandard' &&
      String(edit.allowedNodeFields) === 'nodeTitle,expectedOutput,timeRequirement',
    blockReason: pickText(edit, 'blockReason'),
    latestReview: review && { submitNo: pickNumber(review, 'submitNo'), reviewStatus: pickNumber(review, 'reviewStatus') },
    base: toBase({
      ...edit,
      taskId,
      actor: ownerUserId,
      form: {
        ...row,
        nodes: rowsOf(row.nodes).map((node) => ({ ...node, nodeId: node.appNodeId, nodeTitle: node.title })),
      },
      reviewId: review?.id,
      submitNo: review?.submitNo,
    }),
  };
}

/** Reads both what the service tells and what was kept of it. */
export function toBase(row: Row) {
  return {
    taskId: toId(row.taskId),
    actor: toId(row.actor),
    version: exactText(row.version),
    /** Of what was agreed, which no edit changes. */
    contractFingerprint: exactText(row.contractFingerprint),
    contract: toContract(recordOrEmpty(row.contract)),
    form: toForm(recordOrEmpty(row.form)),
    reviewId: toId(row.reviewId),
    submitNo: pickNumber(row, 'submitNo') ?? 0,
  };
}

const toContract = (row: Row) => ({
  taskId: toId(row.taskId),
  budgetAmount: pickText(row, 'budgetAmount'),
  nodes: rowsOf(row.nodes).map((node) => ({
    nodeId: toId(node.nodeId),
    seq: pickText(node, 'seq'),
    nodeType: pickText(node, 'nodeType'),
    allocatedAmountExact: pickText(node, 'allocatedAmountExact'),
    deliveryDays: pickText(node, 'deliveryDays'),
    revisionLimit: pickText(node, 'revisionLimit'),
    acceptanceSnapshotJson: pickText(node, 'acceptanceSnapshotJson'),
    evidenceRequiredJson: pickText(node, 'evidenceRequiredJson'),
  })),
});

export const toForm = (row: Row) => ({
  title: exactText(row.title),
  description: exactText(row.description),
  acceptanceStandard: exactText(row.acceptanceStandard),
  nodes: rowsOf(row.nodes).map((node) => ({
    nodeId: toId(node.nodeId),
    nodeTitle: exactText(node.nodeTitle),
    expectedOutput: exactText(node.expectedOutput),
    timeRequirement: exactText(node.timeRequirement),
  })),
});
