import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';

export interface CommunityListQuery {
  readonly pageNo?: number;
  readonly pageSize?: number;
  readonly keyword?: string;
  /** `all` asks for every status. */
  readonly status?: string;
}

/** The version of a post that a write is based on, as its row gives it. */
type PostVersion = string | number | null | undefined;

const community = '/app-api/vizid/app/community';
const post = (postId: BusinessId) => `${community}/post/${pathPart(postId)}`;
const comment = (commentId: BusinessId) => `${community}/comment/${pathPart(commentId)}`;

export const communityApi = {
  getCommunityFeed: (query?: CommunityListQuery) => readList('feed', query),
  getCommunityMine: (query?: CommunityListQuery) => readList('my/posts', query),
  getCommunityMyComments: (query?: CommunityListQuery) => readList('my/comments', query),
  getCommunityMyReports: (query?: CommunityListQuery) => readList('my/reports', query),

  getCommunityPost: (postId: BusinessId) => httpClient.get(post(postId)),
  deleteCommunityPost: (postId: BusinessId, version?: PostVersion) =>
    httpClient.delete(post(postId), { params: { version: version === '' ? undefined : version } }),
  withdrawCommunityPost: (postId: BusinessId, version?: PostVersion) =>
    httpClient.post(`${community}/my/posts/${pathPart(postId)}/withdraw`, (version ?? '') === '' ? {} : { version: Number(version) }),
  toggleCommunityReaction: (postId: BusinessId, type: string, requestId: string) =>
    httpClient.post(`${post(postId)}/reaction`, { type }, { headers: { 'X-Request-Id': requestId } }),

  getCommunityComments: (postId: BusinessId, pageNo = 1) =>
    httpClient.get(`${post(postId)}/comments`, { params: { pageNo, pageSize: 20 } }),
  getCommunityComment: (commentId: BusinessId) => httpClient.get(comment(commentId)),
  addCommunityComment: (postId: BusinessId, { content, parentId }: { content: string; parentId?: BusinessId }, requestId: string) =>
    httpClient.post(`${post(postId)}/comment`, { content, parentId }, { headers: { 'X-Request-Id': requestId } }),
  deleteCommunityComment: (commentId: BusinessId) => httpClient.delete(comment(commentId)),
  setCommunityCommentLike: (commentId: BusinessId, active: boolean) => httpClient.put(`${comment(commentId)}/like`, { active }),

  reportCommunityContent: (report: { targetType: string; targetId: BusinessId; reasonCode: string }) =>
    httpClient.post(`${community}/report`, report),
};

export const communityListQuery = ({ pageNo = 1, pageSize = 20, keyword = '', status = '' }: CommunityListQuery = {}) => ({
  pageNo,
  pageSize,
  keyword: keyword.trim() || undefined,
  status: status.trim() === 'all' ? undefined : status.trim() || undefined,
});

const readList = (path: string, query?: CommunityListQuery) =>
  httpClient.get(`${community}/${path}`, { params: communityListQuery(query) });
