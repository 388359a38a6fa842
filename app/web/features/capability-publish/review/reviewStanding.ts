import type { CapabilityPublishSession, ReviewedObject } from '#web/features/capability-publish/capabilityRecords.ts';
import { textOr } from '#web/shared/format/text.ts';

/** A conversation with the card that was made of it, and its service package, as their reviews have left them. */
export interface CapabilityWork extends CapabilityPublishSession {
  readonly card?: ReviewedObject | undefined;
  readonly pack?: ReviewedObject | undefined;
}

/** Card and package are reviewed apart. */
export const reviewCodes = { none: 0, first: 1, approved: 2, rejected: 3, again: 4, withdrawn: 5 } as const;

const labels = new Map([
  [0, '未提交'],
  [1, '首次待审核'],
  [2, '审核通过'],
  [3, '审核驳回'],
  [4, '重提待审核'],
  [5, '发布者撤回'],
]);

export const capabilityReviewLabel = (status: number | undefined): string => labels.get(status ?? 0) ?? textOr(status);

export const isInReview = (reviewed: ReviewedObject | undefined): boolean =>
  reviewed?.reviewStatus === reviewCodes.first || reviewed?.reviewStatus === reviewCodes.again;
export const hasProof = (reviewed: ReviewedObject | undefined): boolean =>
  reviewed?.reviewStatus === reviewCodes.approved && reviewed.reviewVerified;
const isRejected = (reviewed: ReviewedObject | undefined): boolean => reviewed?.reviewStatus === reviewCodes.rejected;

export type ReviewStanding = Readonly<ReturnType<typeof standingOf>>;

/** How far a card has come, and what of it can be changed now. */
export function standingOf(work: CapabilityWork | undefined) {
  const { card, pack, capabilityEditable, servicePackageEditable } = work ?? {};
  const [cardInReview, packageInReview] = [isInReview(card), isInReview(pack)];
  const cardApproved = hasProof(card);
  const packageApproved = hasProof(pack) && pack?.status === 1;
  const cardEditable = capabilityEditable ?? !(cardInReview || cardApproved);
  const packageEditable = servicePackageEditable ?? !(packageInReview || packageApproved);
  const inReview = cardInReview || packageInReview;
  const bothApproved = cardApproved && packageApproved;
  const isAbandoned = work?.status === 'abandoned';
  return {
    cardInReview,
    packageInReview,
    inReview,
    bothApproved,
    listed: bothApproved && card?.status === 5,
    cardEditable,
    packageEditable,
    /** The package is written anew under a card that stays as it was approved. */
    packageOnly: !cardEditable && packageEditable,
    rejected: isRejected(card) || isRejected(pack),
    isAbandoned,
    workspaceEditable: (cardEditable || packageEditable) && !inReview && !bothApproved && !isAbandoned,
  };
}

/** Why card and package were sent back. */
export const rejectReasonOf = ({ card, pack }: CapabilityWork): string =>
  [
    isRejected(card) && card?.rejectReason && `能力卡：${card.rejectReason}`,
    isRejected(pack) && pack?.rejectReason && `主服务包：${pack.rejectReason}`,
  ]
    .filter(Boolean)
    .join('；');

const submissionFaults = {
  card: { open: '能力卡写后回读未进入待人工审核状态', closed: '已过审能力卡的审核凭证发生变化' },
  pack: { open: '主服务包写后回读未进入独立人工审核状态', closed: '已过审主服务包的审核凭证发生变化' },
};

/** What a submission has not come to; empty when it is whole. What could be changed before has to be under review, the rest as approved as it was. */
export function submissionFault({ cardEditable, packageEditable }: ReviewStanding, { card, pack }: CapabilityWork): string {
  const checks = [
    [cardEditable, card, submissionFaults.card],
    [packageEditable, pack, submissionFaults.pack],
  ] as const;
  const broken = checks.find(([wasEditable, reviewed]) => !(wasEditable ? isInReview(reviewed) : hasProof(reviewed)));
  return broken ? broken[2][broken[0] ? 'open' : 'closed'] : '';
}
