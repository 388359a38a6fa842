import { timeText } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import { found, refuse } from '#local-service/core/refusal.ts';
import { account } from './account/account.ts';

/** What the platform reviews: where its notice leads, and by which id the windows of its owner know it. */
const kinds = {
  task: { name: '任务', refBizType: 'task_progress', frame: { bizType: 'task', id: 'taskId' } },
  capability: { name: '能力卡', refBizType: 'user_capability', frame: { bizType: 'capability', id: 'capabilityId' } },
  package: { name: '服务包', refBizType: 'service_package', frame: { bizType: 'service_package', id: 'capabilityId' } },
  agent: { name: '智能体上架', refBizType: 'aiagent_listing', frame: undefined },
  post: { name: '帖子', refBizType: 'community_post', frame: { bizType: 'community', id: 'postId' } },
  comment: { name: '评论', refBizType: 'community_comment', frame: { bizType: 'community', id: 'postId' } },
} as const;

export type ReviewKind = keyof typeof kinds;

export interface ReviewSubject {
  readonly kind: ReviewKind;
  readonly id: bigint;
  /** The card of a package, the post of a comment. */
  readonly partOf?: bigint;
  readonly ownerId: bigint;
  readonly title: string;
  /** What its owner has to do once it has passed. */
  readonly next?: string | undefined;
  /** Does what the decision means for the thing, before its owner hears of it. */
  readonly onDecision: (review: Review) => void;
}

export interface Review {
  readonly id: bigint;
  readonly subject: ReviewSubject;
  /** Counts the submissions of the thing. */
  readonly submitNo: number;
  readonly submittedAt: number;
  state: keyof typeof stateCodes;
  /** Why it was rejected or withdrawn. */
  reason?: string;
  endedAt?: number;
}

const stateCodes = { pending: 1, approved: 2, rejected: 3, resubmitted: 4, withdrawn: 5 };
const isOpen = ({ state }: Review) => state === 'pending' || state === 'resubmitted';

/** The review of all that others get to see. A thing has one open review at most, and that is decided once. */
export function reviews({ clock, newId, publish, inDemo, family }: Core) {
  const { notify } = family(account);
  const all: Review[] = [];

  /** The newest first. */
  const historyOf = (kind: ReviewKind, id: bigint) => all.filter(({ subject }) => subject.kind === kind && subject.id === id).toReversed();

  function submit(subject: ReviewSubject): Review {
    const earlier = historyOf(subject.kind, subject.id);
    if (earlier.some(isOpen)) refuse(409, '正在审核中，请勿重复提交');
    const review: Review = {
      id: newId(),
      subject,
      submitNo: earlier.length + 1,
      submittedAt: clock.now(),
      state: earlier.length > 0 ? 'resubmitted' : 'pending',
    };
    all.push(review);
    inDemo(15_000, () => isOpen(review) && end(review, 'approved'));
    return review;
  }

  function end(review: Review, state: 'approved' | 'rejected' | 'withdrawn', reason?: string) {
    if (!isOpen(review)) refuse(409, '审核已结束，请刷新后查看结果');
    Object.assign(review, { state, reason, endedAt: clock.now() });
    if (state === 'withdrawn') return;

    const { kind, id, partOf = id, ownerId, title, next, onDecision } = review.subject;
    const { name, refBizType, frame } = kinds[kind];
    onDecision(review);
    notify(ownerId, {
      refBizType,
      refBizId: id,
      noticeTitle: state === 'approved' ? `${name}审核通过` : `${name}审核未通过`,
      noticeBody: state === 'approved' ? `「${title}」已通过平台审核${next ? `，${next}` : ''}。` : `「${title}」：${reason}`,
    });
    if (frame) {
      const { bizType, id: idField } = frame;
      publish(ownerId, {
        type: 'publish.review_changed',
        bizType,
        [idField]: partOf,
        reviewId: review.id,
        decision: state,
        authoritative: false,
      });
    }
  }

  const openReviewOf = (kind: ReviewKind, id: bigint) => found(historyOf(kind, id).find(isOpen), '没有正在进行的审核');

  return {
    endpoints: {},
    submit,
    historyOf,
    /** Its owner takes the thing back before the decision. */
    withdraw: (kind: ReviewKind, id: bigint, reason?: string) => end(openReviewOf(kind, id), 'withdrawn', reason),
    control: {
      /** What the platform's reviewers decide. */
      approve: (kind: ReviewKind, id: bigint) => end(openReviewOf(kind, id), 'approved'),
      reject: (kind: ReviewKind, id: bigint, reason: string) => end(openReviewOf(kind, id), 'rejected', reason),
    },
  };
}

/** A review as the owner of the thing reads it. */
export const reviewRow = ({ id, submitNo, submittedAt, state, reason, endedAt }: Review) => ({
  id,
  submitNo,
  reviewStatus: stateCodes[state],
  rejectReason: reason,
  createTime: timeText(submittedAt),
  reviewTime: endedAt && timeText(endedAt),
  reviewerName: endedAt && state !== 'withdrawn' ? '平台审核员' : undefined,
});
