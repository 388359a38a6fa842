/*
 * Turns pieces, deliveries, files and settlements into the plain rows that the endpoints answer
 * with. Nothing is changed or stored here. Amounts and times become text, file contents are
 * reduced to size and hash, and parts that don't exist yet stay undefined. Review states are
 * numbers, and the same ones are used for nodes and for whole deliveries.
 */
import { timeText } from '#local-service/core/clock.ts';
import { yuanText } from '#local-service/core/money.ts';
import type { Attachment } from '#local-service/families/files.ts';
import type { Settlement } from '#local-service/families/money/payments.ts';
import type { Delivery, PieceOfTask, Task } from './records.ts';

/** A node's formal version, and what was said of the last one that was reviewed. */
export function deliveryRows({ task, piece }: PieceOfTask) {
  const latest = piece.deliveries.at(-1);
  // This can be an older version than the latest: when version 1 was sent back and version 2
  // waits, `latest` is 2 and `reviewed` is 1.
  const reviewed = piece.deliveries.findLast(({ review }) => review);
  // The criteria come from splitting the standard at `；`, `。` and line breaks. "甲；乙。" gives
  // `standard-1` and `standard-2`; the empty rest after the last mark is dropped. The ids depend
  // on position, so a changed standard can shift them.
  return {
    evidenceRequired: task.acceptance === 'high',
    acceptanceSnapshotJson: JSON.stringify({ acceptanceChecks: criteriaOf(task) }),
    output: latest?.content,
    submitVersion: latest?.version ?? 0,
    rejectReason: piece.progress === 'revision_requested' ? reviewed?.review?.reason : undefined,
    latestDelivery: latest && { ...snapshotOf(latest), taskId: task.id, nodeId: piece.id },
    latestAcceptance: reviewed && acceptanceOf(reviewed),
  };
}

/** Each sentence of the standard can be met or missed. */
const criteriaOf = ({ standard }: Task) =>
  standard
    .split(/[；。\n]/)
    .map((text) => text.trim())
    .filter(Boolean)
    .map((text, index) => ({ id: `standard-${index + 1}`, text }));

/**
 * The receipt and the evidence snapshot share the delivery's id. The label for generated content
 * appears only when the delivery names an agent run.
 */
const snapshotOf = ({ id, acceptanceId, version, providerId, content, note, files = [], evidence = [], ...delivery }: Delivery) => ({
  submitVersion: version,
  deliveryReceiptId: id,
  evidenceSnapshotId: id,
  acceptanceId,
  providerUserId: providerId,
  requestKey: delivery.requestKey,
  outputContent: content,
  versionNote: note,
  files: files.map(({ name, bytes, sha256 }) => ({ name, byteSize: bytes.byteLength, sha256 })),
  evidenceItems: evidence,
  submitTime: timeText(delivery.at),
  aiContentLabel: delivery.agentRunId && { aiGenerated: true, label: '本交付内容由人工智能生成' },
});

/**
 * Expects a delivery that has a review: without one, the status would come out as 3, the same as
 * sent back.
 */
function acceptanceOf({ acceptanceId, version, review }: Delivery) {
  return {
    id: acceptanceId,
    submitNo: version,
    status: review?.passed ? 2 : 3,
    reviewCommandId: review?.id,
    reviewerUserId: review?.reviewerId,
    acceptanceChecks: review?.checks,
    rejectReason: review?.passed ? undefined : review?.reason,
    reviewTime: review && timeText(review.at),
  };
}

/** What a dispute has decided was never reviewed. */
const reviewStates = { waiting: 1, passed: 2, returned: 3, decided: 4 };

/** The versions of a whole delivery: the newest twenty, with the content of the last one. */
export function submissionsOf({ piece: { deliveries, progress } }: PieceOfTask) {
  // The reason is shown only while the revision is pending. Once a new version is in, it remains
  // only in the row of the version that it was about.
  const returned = progress === 'revision_requested' ? deliveries.at(-1)?.review?.reason : undefined;
  // With 23 versions, `submitNo` is 23 and the rows are versions 4 to 23, oldest first. A version
  // without a review counts as waiting, unless the piece is completed, which makes it decided.
  return {
    submitNo: deliveries.length,
    submitContent: deliveries.at(-1)?.content,
    rejectReason: returned,
    submissions: deliveries.slice(-20).map(({ version, at, review }) => ({
      submitNo: version,
      status: reviewStates[review ? (review.passed ? 'passed' : 'returned') : progress === 'completed' ? 'decided' : 'waiting'],
      submitTime: timeText(at),
      reviewTime: review && timeText(review.at),
      rejectReason: review?.passed ? undefined : review?.reason,
    })),
  };
}

export const materialRow = (type: string, { id, name, bytes }: Attachment) => ({ type, id, name, byteSize: bytes.byteLength });

/** Where the money of a piece went. */
export const settlementRow = ({ id, sellerId, cents, fee, at, incomeId, feeId }: Settlement) => ({
  settlementId: id,
  settlementState: 'succeeded',
  providerUserId: sellerId,
  originalAmount: yuanText(cents),
  providerAmount: yuanText(cents - fee),
  commissionAmount: yuanText(fee),
  releaseLedgerId: incomeId,
  commissionLedgerId: feeId,
  settledAt: timeText(at),
});

/**
 * Passes a missing settlement on as undefined, which the settlement endpoint turns into a refusal.
 * For 10,000 cents with a fee of 500, the amounts are those of 10,000, 9,500 and 500 cents, so the
 * last two add up to the first.
 */
export const wholeSettlementRow = ({ task, piece: { id, settlement } }: PieceOfTask) =>
  settlement && { ...settlementRow(settlement), taskId: task.id, milestoneId: id };
