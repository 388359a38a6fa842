import { expect, test } from 'vitest';
import { communityPostMedia, toComment, toPost, toReport } from './communityRecords.ts';
import { commentReviewView, communityPostPermissions, postStateView, reportRowView } from './communityRules.ts';

test('a post shows nine files that have an address', () => {
  const files = ['', 'bare.png', '//elsewhere.test/a.png', { src: ' HTTPS://cdn.test/b.MP4?x=1 ' }, '/files/c.png', null];
  expect(communityPostMedia(files).map(({ type, url }) => [type, url])).toEqual([
    ['video', 'HTTPS://cdn.test/b.MP4?x=1'],
    ['image', `${location.origin}/files/c.png`],
  ]);
  expect(communityPostMedia(Array.from({ length: 12 }, () => '/a.png'))).toHaveLength(9);
  expect(communityPostMedia(undefined)).toEqual([]);
});

test('what a post is about leads to its page', () => {
  const task = { refProjectId: '5', embeddedProject: { status: 'in_progress', budget: 0, progress: '60' } };
  const capability = {
    refCapabilityId: '1961000000000000936',
    embeddedCapability: { capabilityName: '图标设计', summary: ' 一套\n图标 ' },
  };
  expect(toPost({ ...task, ...capability }).embeds).toMatchObject([
    { title: '任务 #5', meta: '履约中 · 预算 ¥0 · 进度 60%', to: '/tasks/5' },
    { title: '图标设计', meta: '一套 图标', to: '/capabilities/1961000000000000936' },
  ]);
  expect(toPost({ refProjectId: '5', refCapabilityId: '6' }).embeds).toEqual([]);
});

const by = (userId: string, fields = {}) => toPost({ postId: '1', author: { userId }, ...fields });
test.each([
  ['own without a status', by('7'), ['own', 'canEdit', 'canDelete']],
  ['own, waiting', by('7', { status: 'pending_review' }), ['own', 'canWithdraw', 'canDelete']],
  ['own, refused', by('7', { status: 'rejected' }), ['own', 'canEdit', 'canDelete']],
  ['own, published', by('7', { status: 'published' }), ['own', 'canDelete', 'canInteract']],
  ['of somebody else', by('8'), ['canInteract', 'canReport']],
  ['of somebody else, hidden', by('8', { reportHidden: 1 }), []],
  ['of nobody', by(''), ['canInteract', 'canReport']],
])('a post %s', (_name, post, allowed) => {
  const permissions = communityPostPermissions(post, '7');
  expect(Object.entries(permissions).flatMap(([name, isGiven]) => (isGiven ? [name] : []))).toEqual(allowed);
});

test('only its author is told that a post is hidden', () => {
  const post = by('7', { status: 'published', reportHidden: true });
  expect([postStateView(post, false).text, postStateView(post, true).text]).toEqual(['被举报待复核', '审核通过 · 已公开']);
  expect([postStateView(by('7'), false).text, postStateView(by('7'), true).text]).toEqual(['状态待回读', '审核通过 · 已公开']);
  expect(postStateView(by('7', { status: 'published', visibility: 'friends' }), false).text).toBe('审核通过 · 好友可见');
});

test.each([
  [{ reviewStatus: 'REMOVED', reviewReason: '长'.repeat(200) }, '已被平台下架', `下架原因：${'长'.repeat(120)}…`],
  [{ reviewStatus: 'rejected', reviewReason: ' ' }, '审核驳回', ''],
  [{ reviewStatus: 'approved', reviewReason: '通过', reportHidden: '1' }, '被举报待复核', ''],
  [{}, '审核中', ''],
])('the review of a comment: %j', (row, text, reason) => {
  expect(commentReviewView(toComment(row))).toMatchObject({ state: { text }, reason, postExcerpt: '（帖子无文字内容）' });
});

test.each([
  [{ targetType: 'post', contentExcerpt: '兼职日结', reporterReply: '在看' }, ['举报帖子「兼职日结」', '举报原因：其他', '待平台处理', '']],
  [
    { targetType: 'comment', reportStatus: 'UPHELD', reasonLabel: '垃圾广告', reporterReply: '已下架' },
    ['举报评论「无文字内容」', '举报原因：垃圾广告', '举报成立', '已下架'],
  ],
  [{ reportStatus: 'merged' }, ['举报内容「无文字内容」', '举报原因：其他', 'merged', '']],
])('a report: %j', (row, expected) => {
  const { title, reasonText, state, reply } = reportRowView(toReport(row));
  expect([title, reasonText, state.text, reply]).toEqual(expected);
});
