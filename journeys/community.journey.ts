import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import type { LocalService } from '#local-service/server.ts';
import { type Ask, signIn } from '#local-service/testClient.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, wangLan } = demoUsers;

const postOf = ({ state }: LocalService, words: string) => {
  const post = state.community.posts.find(({ form }) => form.content.includes(words));
  if (!post) throw new Error(`The demo has no post about "${words}".`);
  return post;
};
const commentsOf = ({ state }: LocalService, content: string) => state.community.comments.filter((comment) => comment.content === content);

/** Gives the id of a post that now waits for its review. */
async function submitPost(ask: Ask, content: string): Promise<bigint> {
  const flow = 'community/publish-flow/session';
  const snapshot = { postType: 'text', content, mediaUrls: [], refProjectId: '', refCapabilityId: '', visibility: 'public' };
  const begun = (await ask(`POST ${flow}/ensure`, { reset: true })).data as { sessionId: bigint; sessionVersion: number };
  const draft = { sessionVersion: begun.sessionVersion, snapshot };
  const saved = (await ask(`PUT ${flow}/${begun.sessionId}/draft`, draft)).data as typeof begun & { postId: bigint; postVersion: number };
  await ask(`POST ${flow}/${begun.sessionId}/submit`, { sessionVersion: saved.sessionVersion, postVersion: saved.postVersion });
  return saved.postId;
}

journey('a comment whose answer was lost is there once, and waits for its review', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  const post = postOf(service, '商品标题');
  const page = await openProfile(linMu).openWindow('/community');
  const card = page.getByRole('article').filter({ hasText: post.form.content });
  await card.getByRole('button', { name: '1条评论' }).click();
  await card.getByText('评论（1）').waitFor();
  await card.getByRole('button', { name: /^已赞/ }).click();
  await card.getByText('已取消点赞').waitFor();
  await checkScreen(page, 'community');

  const field = card.getByRole('textbox');
  await card.getByRole('button', { name: '回复' }).click();
  await field.fill('规格放第二行，学到了。');
  service.control.next({ method: 'POST', path: '/comment' }, { lose: 'answer' });
  await card.getByRole('button', { name: '提交评论' }).click();
  await card.getByText('评论已提交，人工审核通过后公开').waitFor();
  expect(await field.inputValue()).toBe('');
  await card.getByText('我的评论 · 仅自己可见').waitFor();
  await checkScreen(page, 'community-thread');
  await page.getByRole('tab', { name: '我的评论' }).click();
  await page.getByText('规格放第二行，学到了。').waitFor();
  await checkScreen(page, 'community-comments');
  await page.getByRole('tab', { name: '公开 Feed' }).click();
  await card.getByRole('button', { name: '1条评论' }).click();
  const [comment, ...copies] = commentsOf(service, '规格放第二行，学到了。');
  expect([copies, comment?.parentId !== undefined]).toEqual([[], true]);

  if (comment) service.control.reviews.approve('comment', comment.id);
  await page.getByRole('button', { name: '刷新' }).click();
  await card.getByRole('button', { name: '2条评论' }).waitFor();
  await card.getByText('评论（2）').waitFor();
  await card.getByText('我的评论 · 仅自己可见').waitFor({ state: 'detached' });
});

journey('whoever reports a comment reads what became of it', async ({ service, openProfile }) => {
  const post = postOf(service, '商品标题');
  const [comment] = commentsOf(service, '我们店照着改了 12 条，退换货咨询确实少了。');
  const page = await openProfile(wangLan).openWindow('/community');
  const card = page.getByRole('article').filter({ hasText: post.form.content });
  await card.getByRole('button', { name: '1条评论' }).click();
  const row = card.getByRole('listitem').filter({ hasText: comment?.content });
  await row.getByRole('button', { name: '举报' }).click();
  await row.getByLabel('举报这条评论的原因').selectOption('垃圾广告');
  await checkScreen(page, 'community-report');
  await row.getByRole('button', { name: '提交举报' }).click();
  await row.getByText('举报已提交，平台会人工核查，不会自动下架。').waitFor();

  await page.getByRole('tab', { name: '我的举报' }).click();
  await page.getByText('待平台处理').waitFor();
  const [report] = service.state.community.reports;
  if (report) service.control.community.decide(report.id, true, '确认为广告，已下架。');
  await page.getByRole('button', { name: /^通知/ }).click();
  await page.getByRole('link', { name: '去我的举报' }).first().click();
  await page.getByText('平台说明：确认为广告，已下架。').waitFor();
  await checkScreen(page, 'community-reports');
  await page.getByRole('tab', { name: '公开 Feed' }).click();
  await card.getByText('0条评论').waitFor();
});

journey('an author takes a post back, and deletes it though the answer is lost', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  const ask = await signIn(service, linMu);
  const rejected = await submitPost(ask, '接品牌设计，作品集和联系方式见主页。');
  service.control.reviews.reject('post', rejected, '正文引导到站外联系，请改为在平台内沟通。');
  const text = '品牌手册更新到第三版，补了 24 个线性图标。';
  const waiting = await submitPost(ask, text);
  const page = await openProfile(linMu).openWindow('/community?view=mine');
  const card = page.getByRole('article').filter({ hasText: text });
  await page.getByText('驳回原因：正文引导到站外联系，请改为在平台内沟通。').waitFor();
  await checkScreen(page, 'community-mine');
  await card.getByRole('button', { name: '撤回审核' }).click();
  await page.getByRole('button', { name: '确认' }).click();
  await card.getByText('已撤回，可修改后重新提交').waitFor();
  await card.getByText('草稿').waitFor();

  service.control.next({ method: 'DELETE' }, { lose: 'answer' });
  await card.getByRole('button', { name: '删除' }).click();
  await page.getByRole('button', { name: '删除帖子' }).click();
  await card.waitFor({ state: 'detached' });
  expect(service.state.community.posts.find(({ id }) => id === waiting)?.status).toBe('deleted');
});

journey('the feed is searched, also after it could not be read', async ({ service, openProfile, allowError }) => {
  allowError(/500/);
  service.control.next({ path: '/community/feed' }, { status: 500, msg: '服务繁忙' });
  const post = postOf(service, '萝卜');
  const pictures = ['intro-lines.svg', 'avatar-group.png', 'brand-r.png'].map((name) => `/assets/design/${name}`);
  post.form = { ...post.form, mediaUrls: pictures, content: `${post.form.content}\n\n${'先看温度，再看降水。'.repeat(30)}` };
  const page = await openProfile(wangLan).openWindow('/community');
  await page.getByText('服务繁忙').waitFor();
  await checkScreen(page, 'community-failed');
  await page.getByRole('button', { name: '重新读取' }).click();
  await page.getByRole('article').first().waitFor();

  const field = page.getByRole('searchbox', { name: '搜索社区动态' });
  await field.fill('不存在的话题');
  await page.keyboard.press('Enter');
  await page.getByText('请换个关键词再搜索。').waitFor();
  await checkScreen(page, 'community-empty');
  await field.fill('萝卜');
  await page.getByRole('button', { name: '搜索', exact: true }).click();
  await page.getByText('已加载全部 · 1 项').waitFor();
  await page.getByRole('button', { name: '查看全文' }).click();
  await page.getByRole('button', { name: '收起全文' }).waitFor();
  await checkScreen(page, 'community-pictures');
  await page.getByRole('button', { name: '预览帖子图片 2' }).click();
  await page.getByRole('heading', { name: '帖子图片 2 / 3' }).waitFor();
  await checkScreen(page, 'community-picture');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: '清除' }).click();
  await page.getByText('已加载全部 · 10 项').waitFor();
});

journey('whoever opens a card from a post comes back to this post', async ({ service, openProfile }) => {
  const { posts } = service.state.community;
  const post = postOf(service, '萝卜');
  const later = { ...postOf(service, '商品标题'), createdAt: Date.now() };
  posts.push(...Array.from({ length: 20 }, (_, count) => ({ ...later, id: BigInt(count + 1) })));
  const offer = service.state.capabilities.capabilities.find(({ state }) => state === 'listed');
  post.form = { ...post.form, refCapabilityId: String(offer?.id) };

  const page = await openProfile(linMu).openWindow('/community');
  await page.getByRole('button', { name: '加载更多' }).click();
  const card = page.getByRole('link', { name: /^关联能力卡/ });
  const pressBack = () => page.getByRole('link', { name: '返回' }).click();
  for (const comeBack of [pressBack, () => page.goBack(), () => page.reload().then(pressBack)]) {
    await card.click();
    await page.waitForURL(/\/capabilities\/\d+$/);
    // Now the list is gone, and a reload finds only its note.
    await page.getByText('预约此能力').waitFor();
    await comeBack();
    await expect.poll(() => card.evaluate((link) => link === document.activeElement)).toBe(true);
  }
});
