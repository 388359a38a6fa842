import type { User } from '#local-service/core/users.ts';
import { type Review, reviewRow } from '#local-service/families/reviews.ts';

/** What somebody writes for all to read, once it is reviewed. */
export interface Post {
  readonly id: bigint;
  readonly author: User;
  form: PostForm;
  status: 'draft' | 'pending_review' | 'rejected' | 'published' | 'deleted';
  /** Rises with everything that changes the post. */
  version: number;
  readonly createdAt: number;
  changedAt: number;
  readonly likedBy: Set<bigint>;
  readonly keptBy: Set<bigint>;
  /** Reported, and out of sight until the platform has looked at it. */
  isHidden: boolean;
  /** Why it did not pass its last review, or was taken down. */
  rejectReason?: string | undefined;
}

export interface PostForm {
  readonly postType: string;
  readonly content: string;
  readonly mediaUrls: readonly string[];
  readonly refProjectId: string;
  readonly refCapabilityId: string;
  readonly visibility: string;
}

export const blankPost: PostForm = {
  postType: 'text',
  content: '',
  mediaUrls: [],
  refProjectId: '',
  refCapabilityId: '',
  visibility: 'public',
};

export interface Comment {
  readonly id: bigint;
  readonly post: Post;
  readonly author: User;
  readonly parentId?: bigint;
  readonly content: string;
  readonly createdAt: number;
  readonly likedBy: Set<bigint>;
  status: 'pending' | 'approved' | 'rejected' | 'removed' | 'deleted';
  reason?: string;
  isHidden: boolean;
}

export interface Report {
  readonly id: bigint;
  readonly reporterId: bigint;
  readonly target: { readonly type: 'post'; readonly of: Post } | { readonly type: 'comment'; readonly of: Comment };
  readonly reasonCode: string;
  readonly createdAt: number;
  status: 'pending' | 'upheld' | 'dismissed';
  reply?: string;
}

export const reportReasons: Readonly<Record<string, string>> = {
  spam: '垃圾广告',
  fraud: '欺诈诈骗',
  harassment: '骚扰辱骂',
  pornography: '色情低俗',
  illegal: '违法违规',
  privacy: '泄露他人隐私',
};

export const versionText = '帖子版本已变化';

/** A review as the author of a post reads it. */
export const postReviewRow = (review: Review) => ({
  ...reviewRow(review),
  reviewStatus: review.state === 'resubmitted' ? 'pending' : review.state,
});
