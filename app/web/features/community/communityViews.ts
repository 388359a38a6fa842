import type { CommunityListQuery } from './communityApi.ts';

const viewKeys = ['feed', 'mine', 'comments', 'reports'] as const;
export type CommunityViewKey = (typeof viewKeys)[number];

/** The view that an address names; the feed of all when it names none. */
export const toCommunityView = (name: string | null): CommunityViewKey => viewKeys.find((key) => key === name) ?? 'feed';

type Filters = readonly (readonly [status: string, label: string])[];

/** By what state the viewer's own records can be found. */
export const statusFilters: Record<Exclude<CommunityViewKey, 'feed'>, Filters> = {
  mine: [
    ['all', '全部状态'],
    ['draft', '草稿'],
    ['pending_review', '审核中'],
    ['rejected', '已驳回'],
    ['published', '已公开'],
  ],
  comments: [
    ['all', '全部状态'],
    ['pending', '审核中'],
    ['approved', '已公开'],
    ['rejected', '已驳回'],
    ['removed', '已下架'],
  ],
  reports: [
    ['all', '全部状态'],
    ['pending', '待处理'],
    ['upheld', '举报成立'],
    ['dismissed', '举报不成立'],
  ],
};

interface Explanation {
  readonly title: string;
  readonly detail: string;
}

const nothingYet: Record<CommunityViewKey, Explanation> = {
  feed: { title: '当前没有审核通过的公开内容', detail: '不会把审核中或模拟帖子放进公开 Feed。' },
  mine: { title: '当前账号还没有帖子记录', detail: '不会把审核中或模拟帖子放进公开 Feed。' },
  comments: { title: '当前账号还没有评论记录', detail: '在公开 Feed 里发表的评论会出现在这里，审核中和被驳回的也能看到。' },
  reports: { title: '当前账号还没有举报记录', detail: '你举报过的帖子和评论会出现在这里，平台处理后能看到结论。' },
};

export function whyNothing(view: CommunityViewKey, { keyword = '', status = 'all' }: CommunityListQuery): Explanation {
  if (keyword) return { title: '没有匹配内容', detail: '请换个关键词再搜索。' };
  if (status !== 'all') return { title: '没有匹配内容', detail: '可以切换到「全部状态」查看。' };
  return nothingYet[view];
}
