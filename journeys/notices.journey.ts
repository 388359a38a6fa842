import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu } = demoUsers;

journey('notifications are read, deleted and lead to their subject', async ({ openProfile, service, allowError }) => {
  const page = await openProfile(linMu).openWindow('/notifications');
  await page.getByText('共 24 条，未读 3 条。').waitFor();
  await checkScreen(page, 'notifications');
  await page.getByRole('button', { name: '全部已读' }).click();
  await page.getByText('共 24 条，未读 0 条。').waitFor();

  allowError(/ERR_EMPTY_RESPONSE/);
  service.control.next({ method: 'DELETE', path: /notification/ }, { lose: 'answer' });
  await page.getByRole('button', { name: '删除' }).first().click();
  await page.getByRole('button', { name: '删除通知' }).click();
  await page.getByText('共 23 条').waitFor();
  await page.getByRole('link', { name: '查看任务' }).first().click();
  await page.waitForURL(/tasks/);
});

journey('a notice of the platform counts as unread until it is on the screen', async ({ openProfile, service }) => {
  const page = await openProfile(linMu).openWindow('/messages');
  const row = page.getByRole('button', { name: /^健康提醒/ });
  await row.getByText('2', { exact: true }).waitFor();
  await row.click();
  await page.getByText('久坐提醒').waitFor();
  await row.getByText('2', { exact: true }).waitFor({ state: 'detached' });
  await checkScreen(page, 'notice-conversation');

  service.control.im.notify(linMu.id, '喝水提醒', '离上一杯水已经两小时。', 'health');
  await page.getByRole('button', { name: '刷新消息' }).click();
  await page.getByRole('log').getByText('喝水提醒').waitFor();
});
