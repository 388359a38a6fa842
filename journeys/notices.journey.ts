import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu } = demoUsers;

journey('notifications are read, deleted and lead to their subject', async ({ openProfile, service, allowError }) => {
  const page = await openProfile(linMu).openWindow('/notifications');
  await page.getByText('共 24 条，未读 3 条。').waitFor();
  await checkScreen(page, 'notifications');
  await page.getByRole('button', { name: '标记已读' }).first().click();
  await page.getByText('共 24 条，未读 2 条。').waitFor();
  // The second click of a double click.
  await page.mouse.down();
  await page.mouse.up();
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

journey('a read that hangs holds up no later one', async ({ openProfile, service }) => {
  const page = await openProfile(linMu).openWindow('/tasks');
  const hanging = service.control.next({ path: 'notification/page' }, { hold: 'answer' });
  await page.getByRole('button', { name: /^通知/ }).click();
  await hanging.struck;
  await page.getByRole('button', { name: '任务市场' }).click();
  await page.getByRole('button', { name: /^通知/ }).click();
  await page.getByText('共 24 条').waitFor({ timeout: 20_000 });
});

journey('a page of notifications begins at its top, and a failure shows at its end too', async ({ openProfile, service, allowError }) => {
  for (let count = 0; count < 20; count += 1)
    service.control.account.notify(linMu.id, { noticeTitle: '结算到账', refBizType: 'settlement' });
  const page = await openProfile(linMu).openWindow('/notifications');
  const isInView = async (text: string) => ((await page.getByText(text).boundingBox())?.y ?? -1) > 0;
  allowError(/500/);
  service.control.next({ method: 'POST', path: '/read' }, { status: 500, msg: '服务繁忙' });
  await page.getByRole('button', { name: '标记已读' }).last().click();
  await page.getByText('服务繁忙').waitFor();
  expect([await isInView('全部通知'), await isInView('服务繁忙')]).toEqual([false, true]);

  await page.getByRole('button', { name: '下一页' }).click();
  await page.getByText('第 2 / 3 页').waitFor();
  await expect.poll(() => isInView('全部通知')).toBe(true);

  // Whoever looks at what one of them is about comes back to where they were.
  await page.getByRole('link', { name: '查看任务' }).last().click();
  await page.waitForURL(/\/tasks\//);
  for (const comeBack of [() => page.getByRole('link', { name: '返回' }).click(), () => page.reload()]) {
    await comeBack();
    await page.getByText('第 2 / 3 页').waitFor();
    await expect.poll(() => isInView('全部通知')).toBe(false);
  }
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
