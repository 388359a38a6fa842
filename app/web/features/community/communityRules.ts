import { reviewStatusLabel } from '#web/shared/format/statusLabels.ts';
import { clampText } from '#web/shared/format/text.ts';
import type { CommunityComment, CommunityPost, CommunityReport } from './communityRecords.ts';

/** The four looks of a state: settled well, waiting, refused, and neither. */
export const toneLooks = { ok: 'is-success', pending: 'is-warning', error: 'is-error', muted: '' };
type Tone = keyof typeof toneLooks;

interface StateView {
  readonly text: string;
  readonly tone: Tone;
}

export const longestComment = 1000;

/** What the viewer may do with a post. */
export function communityPostPermissions({ author, status, reportHidden }: CommunityPost, viewerId: string | null) {
  const own = author.userId !== '' && author.userId === viewerId;
  const place = status || (own ? 'draft' : 'published');
  const isPublic = place === 'published' && !reportHidden;
  return {
    own,
    canEdit: own && (place === 'draft' || place === 'rejected'),
    canWithdraw: own && place === 'pending_review',
    canDelete: own,
    canInteract: isPublic,
    canReport: isPublic && !own,
  };
}

/** Which of many a button is for. */
export const subjectOf = (author: string, content: string) => `${author}：${clampText(content, '', 30)}`;

const hiddenState: StateView = { text: '被举报待复核', tone: 'pending' };
export const hiddenNotice = '内容被用户举报，已暂时从社区隐藏，仅你自己可见；平台复核后会通知你结果。';

/** Where a post stands, for its author. Whatever is in the feed is published, though its row may not say so. */
export function postStateView({ status, visibility, reportHidden }: CommunityPost, isInFeed: boolean): StateView {
  if (!isInFeed && status === 'published' && reportHidden) return hiddenState;
  const place = status || (isInFeed ? 'published' : '');
  const audience = place === 'published' && audiences.get(visibility);
  return { text: audience ? `审核通过 · ${audience}` : reviewStatusLabel(place), tone: postTones.get(place) ?? 'muted' };
}

/** Those who may see a post that is not for everybody. */
const audiences = new Map([
  ['friends', '好友可见'],
  ['collaborators', '协作者可见'],
]);

const postTones = new Map<string, Tone>([
  ['published', 'ok'],
  ['pending_review', 'pending'],
  ['rejected', 'error'],
]);

/** How one of the viewer's own comments stands, and what became of the post that it belongs to. */
export function commentReviewView({ reviewStatus, reviewReason, reportHidden, postContent, postStatus }: CommunityComment) {
  const isHidden = reviewStatus === 'approved' && reportHidden;
  const reason = clampText(reviewReason, '', 120);
  const reasonName = reasonNames.get(reviewStatus);
  return {
    state: isHidden ? hiddenState : (commentStates.get(reviewStatus) ?? { text: reviewStatus, tone: 'pending' as const }),
    postExcerpt: clampText(postContent, '（帖子无文字内容）', 40),
    postNote: postNotes.get(postStatus) ?? '',
    reason: reason && reasonName ? `${reasonName}：${reason}` : '',
    hiddenNote: isHidden ? hiddenNotice : '',
  };
}

const commentStates = new Map<string, StateView>([
  ['pending', { text: '审核中', tone: 'pending' }],
  ['approved', { text: '已通过 · 已展示', tone: 'ok' }],
  ['rejected', { text: '审核驳回', tone: 'error' }],
  ['removed', { text: '已被平台下架', tone: 'error' }],
]);

const reasonNames = new Map([
  ['rejected', '驳回原因'],
  ['removed', '下架原因'],
]);

const postNotes = new Map([
  ['deleted', '原帖已删除'],
  ['draft', '原帖已撤回，暂不公开'],
  ['pending_review', '原帖重新审核中，暂不公开'],
  ['rejected', '原帖未通过审核，暂不公开'],
]);

/** The viewer's comments on a post that others cannot see yet, or no longer. */
export const unapprovedOwnComments = (own: readonly CommunityComment[], postId: string) =>
  own.filter((comment) => comment.postId === postId && comment.reviewStatus !== 'approved');

export const reportReasons = [
  ['spam', '垃圾广告'],
  ['fraud', '欺诈诈骗'],
  ['harassment', '骚扰辱骂'],
  ['pornography', '色情低俗'],
  ['illegal', '违法违规'],
  ['privacy', '泄露他人隐私'],
] as const;

export function reportRowView({ targetType, contentExcerpt, reasonLabel, reportStatus, reporterReply }: CommunityReport) {
  return {
    title: `举报${reportTargets.get(targetType) ?? '内容'}「${clampText(contentExcerpt, '无文字内容', 40)}」`,
    reasonText: `举报原因：${reasonLabel || '其他'}`,
    state: reportStates.get(reportStatus) ?? { text: reportStatus, tone: 'muted' as const },
    reply: reportStatus === 'pending' ? '' : clampText(reporterReply, '', 160),
  };
}

const reportTargets = new Map([
  ['post', '帖子'],
  ['comment', '评论'],
]);

const reportStates = new Map<string, StateView>([
  ['pending', { text: '待平台处理', tone: 'pending' }],
  ['upheld', { text: '举报成立', tone: 'ok' }],
  ['dismissed', { text: '举报不成立', tone: 'muted' }],
]);
