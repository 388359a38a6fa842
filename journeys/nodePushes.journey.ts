import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

journey('a node that was offered is taken, another one is declined', async ({ openProfile }) => {
  const page = await openProfile(demoUsers.chenYu).openWindow('/me/pushes');
  const open = page.getByRole('region', { name: '待我处理' }).getByRole('listitem');
  await open.first().getByRole('link', { name: '打开任务' }).click();
  await page.waitForURL(/\/tasks\//);
  await page.getByRole('link', { name: '返回' }).click();
  await open.first().getByRole('button', { name: '查看详情' }).click();
  await open.first().getByText('本任务共').waitFor();
  await open.first().getByRole('button', { name: '拒绝' }).click();
  await open.first().getByRole('textbox', { name: '拒绝理由' }).fill('这周排满了');
  await checkScreen(page, 'pushes');
  await open.first().getByRole('button', { name: '确认拒绝' }).click();
  await page.getByText('已拒绝这条推送，节点回到任务池等待其他人').waitFor();
  await page.getByRole('region', { name: '已处理' }).getByText('拒绝理由：这周排满了').waitFor();

  await open.first().getByRole('button', { name: '接受并领取节点' }).click();
  // The card that was pressed is gone, and what became of it stands far above.
  await page.locator(':focus').getByText('已归到你名下').waitFor();
  await page.goto(new URL('/messages?section=contacts&contactView=matches', page.url()).href);
  await page.getByRole('region', { name: '已处理' }).getByText('已接受').first().waitFor();
  await checkScreen(page, 'pushes-contacts');
});
