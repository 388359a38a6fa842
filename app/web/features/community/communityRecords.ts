import { asRecord, pickFlag, pickNumber, pickText, type Row, readList, recordOrEmpty, textsOf } from '#web/shared/api/answerReaders.ts';
import { idOrEmpty } from '#web/shared/api/businessId.ts';
import { mediaAddress } from '#web/shared/files/mediaAddress.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { taskStatusLabel } from '#web/shared/format/statusLabels.ts';
import { clampText, moneyText, textOr } from '#web/shared/format/text.ts';

export type CommunityPost = Readonly<ReturnType<typeof toPost>>;
export type CommunityComment = Readonly<ReturnType<typeof toComment>>;
export type CommunityReport = Readonly<ReturnType<typeof toReport>>;

export type CommunityMediaItem = Readonly<ReturnType<typeof communityPostMedia>[number]>;

/** A task or a capability that a post is about. */
export interface CommunityPostEmbed {
  readonly key: string;
  readonly kindText: string;
  readonly title: string;
  readonly meta: string;
  readonly to: string;
}

/** What the service does not say of a record is empty. */
export function toPost(row: Row) {
  return {
    id: idOrEmpty(row.postId) || idOrEmpty(row.id),
    author: toAuthor(row.author),
    /** `draft`, `pending_review`, `rejected` or `published`. */
    status: pickText(row, 'status').toLowerCase(),
    /** Who may see it once it is published. */
    visibility: pickText(row, 'visibility'),
    /** Reported by users, and out of sight until the platform has looked at it. */
    reportHidden: pickFlag(row, 'reportHidden') ?? false,
    liked: pickFlag(row, 'liked') ?? false,
    favorited: pickFlag(row, 'favorited') ?? false,
    likeCount: readCount(row, 'likeCount'),
    commentCount: readCount(row, 'commentCount'),
    content: pickText(row, 'content'),
    media: communityPostMedia(row.mediaUrls),
    embeds: communityPostEmbeds(row),
    /** What a withdrawal or a deletion is based on. */
    version: pickText(row, 'version'),
    rejectReason: pickText(row, 'rejectReason'),
    time: timeText(pickText(row, 'createdAt', 'createTime', 'updatedAt', 'updateTime'), ''),
    /** As the service sent it. What it says of the post later may leave out some fields. */
    row,
  };
}

export const toComment = (row: Row) => ({
  id: idOrEmpty(row.id),
  postId: idOrEmpty(row.postId),
  /** The comment that it answers. */
  parentId: idOrEmpty(row.parentId),
  author: toAuthor(row.author),
  content: pickText(row, 'content'),
  liked: row.liked === true,
  likeCount: readCount(row, 'likeCount'),
  time: timeText(pickText(row, 'createdAt'), ''),
  mine: row.mine === true,
  /** `pending`, `approved`, `rejected` or `removed`, with the reason. Only its author is told. */
  reviewStatus: pickText(row, 'reviewStatus').toLowerCase() || 'pending',
  reviewReason: pickText(row, 'reviewReason'),
  reportHidden: pickFlag(row, 'reportHidden') ?? false,
  postContent: pickText(row, 'postContent'),
  postStatus: pickText(row, 'postStatus').toLowerCase(),
  row,
});

export const toReport = (row: Row) => ({
  id: idOrEmpty(row.id),
  ...textsOf(row, 'targetType', 'contentExcerpt', 'reasonLabel'),
  /** `pending`, `upheld` or `dismissed`. */
  reportStatus: pickText(row, 'reportStatus').toLowerCase() || 'pending',
  reporterReply: pickText(row, 'reporterReply'),
  time: timeText(pickText(row, 'createdAt'), ''),
});

const toAuthor = (value: unknown) => {
  const author = recordOrEmpty(value);
  return {
    userId: idOrEmpty(author.userId),
    name: pickText(author, 'nickname', 'nickName', 'name'),
    avatar: pickText(author, 'avatarUrl', 'avatar'),
  };
};

const readCount = (row: Row, name: string) => Math.max(0, pickNumber(row, name) ?? 0);

const mostMedia = 9;

export function communityPostMedia(mediaUrls: unknown) {
  return readList(mediaUrls)
    .map((entry) => mediaAddress(pickText(asRecord(entry) ?? { url: entry }, 'url', 'mediaUrl', 'src')))
    .filter(Boolean)
    .slice(0, mostMedia)
    .map((url, position) => ({ key: `${position}:${url}`, url, type: videoEnding.test(url) ? ('video' as const) : ('image' as const) }));
}

const videoEnding = /\.(mp4|mov|m4v|webm|3gp|avi|mkv)([?#]|$)/i;

function communityPostEmbeds(row: Row): readonly CommunityPostEmbed[] {
  const embeds: CommunityPostEmbed[] = [];
  const [taskId, task] = [idOrEmpty(row.refProjectId), asRecord(row.embeddedProject)];
  if (taskId && task) {
    const [status, budget, progress] = [pickText(task, 'status'), pickText(task, 'budget'), pickNumber(task, 'progress')];
    embeds.push({
      key: `task:${taskId}`,
      kindText: '关联任务',
      title: clampText(task.title, `任务 #${taskId}`, 40),
      meta: [status && taskStatusLabel(status), budget && `预算 ${moneyText(budget)}`, progress !== undefined && `进度 ${progress}%`]
        .filter(Boolean)
        .join(' · '),
      to: `/tasks/${taskId}`,
    });
  }
  const [capabilityId, capability] = [idOrEmpty(row.refCapabilityId), asRecord(row.embeddedCapability)];
  if (capabilityId && capability) {
    embeds.push({
      key: `capability:${capabilityId}`,
      kindText: '关联能力卡',
      title: clampText(pickText(capability, 'title', 'capabilityName'), `能力 #${capabilityId}`, 40),
      meta: clampText(textOr(capability.summary), '', 60),
      to: `/capabilities/${capabilityId}`,
    });
  }
  return embeds;
}
