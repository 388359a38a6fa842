import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { demoTasks } from '#local-service/families/tasks/demo/stories.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, zhaoKe, wangLan } = demoUsers;

journey('whoever is found by phone becomes a friend and can be written to', async ({ openProfile, service }) => {
  const page = await openProfile(zhaoKe).openWindow('/messages');
  await page.getByRole('tab', { name: '联系人' }).click();
  await page.getByRole('button', { name: '添加好友' }).first().click();
  await page.getByLabel('手机号').fill(wangLan.mobile);
  await page.keyboard.press('Enter');
  const found = page.getByRole('region', { name: '添加好友' }).getByRole('listitem').filter({ hasText: '王岚' });
  await found.getByRole('button', { name: '添加' }).click();
  await page.getByLabel('验证消息').fill('想请教一下看板配色');
  await page.getByRole('button', { name: '发送申请' }).click();
  await page.getByText('好友申请已发送').waitFor();
  await found.getByRole('button', { name: '等待确认' }).waitFor();

  service.control.contacts.accept(wangLan.id, zhaoKe.id);
  await page.getByRole('button', { name: '好友管理' }).click();
  const friends = page.getByRole('region', { name: '好友管理' });
  await checkScreen(page, 'contacts');
  await friends.getByRole('listitem').filter({ hasText: '王岚' }).getByRole('button', { name: '发消息' }).click();
  await page.getByRole('region', { name: '王岚' }).getByLabel('消息内容').fill('你好');
});

journey('a friend is blocked, reported and let in again', async ({ openProfile, service, allowError }) => {
  const page = await openProfile(linMu).openWindow('/messages?section=contacts');
  const friend = (view: string) => page.getByRole('region', { name: view }).getByRole('listitem').filter({ hasText: '赵可' });
  await friend('好友管理').getByRole('button', { name: '管理' }).click();
  await page.getByRole('button', { name: '加入黑名单' }).click();
  await page.getByRole('button', { name: '确认屏蔽' }).click();
  await page.getByText('已加入黑名单').waitFor();

  allowError(/ERR_EMPTY_RESPONSE/);
  service.control.next({ method: 'POST', path: 'im/report' }, { lose: 'answer' });
  await page.getByLabel('举报说明').fill('多次发送与任务无关的广告');
  await page.getByRole('button', { name: '举报用户' }).click();
  await page.getByText('举报回执未确认，请重试原举报，不会重复新建').waitFor();
  await checkScreen(page, 'contact-safety');
  await page.getByRole('button', { name: '重试原举报' }).click();
  await page.getByText('举报已提交，可在举报记录查看处理状态').waitFor();
  await friend('好友管理').getByRole('button', { name: '已屏蔽' }).waitFor();

  await page.getByRole('button', { name: '举报记录' }).click();
  await page.getByRole('heading', { name: '全部举报（1）' }).waitFor();
  await page.getByRole('button', { name: '黑名单' }).click();
  await friend('黑名单').getByRole('button', { name: '管理' }).click();
  await page.getByRole('button', { name: '解除屏蔽' }).click();
  await page.getByRole('button', { name: '确认解除屏蔽' }).click();
  await page.getByRole('button', { name: '关闭', exact: true }).click();
  await friend('黑名单').waitFor({ state: 'detached' });
});

journey('whoever wants to talk about a task asks its publisher first, and then sends the card', async ({ openProfile, service }) => {
  const task = demoTasks.brandBook;
  const page = await openProfile(zhaoKe).openWindow(`/friends/add?userId=${wangLan.id}&taskId=${task.id}`);
  await page.getByText('品牌手册更新与图标补充', { exact: true }).waitFor();
  await checkScreen(page, 'friends-add');
  await page.getByRole('button', { name: '发送好友申请' }).click();
  await page.getByRole('button', { name: '已发送好友申请' }).waitFor();
  service.control.contacts.accept(wangLan.id, zhaoKe.id);
  await page.getByRole('button', { name: '发起聊天并发送任务卡片' }).click();
  await page.getByRole('region', { name: '王岚' }).waitFor();
  expect(service.control.requests({ path: /business-card$/ })).toMatchObject([{ body: { cardType: 'task', entityId: String(task.id) } }]);
});
