import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

journey('a demo account signs in, in all windows of the browser', async ({ openWindow }) => {
  const page = await openWindow('/');
  await page.getByRole('heading', { name: '登录Telvaro管家' }).waitFor();
  await checkScreen(page, 'login');
  await page.getByLabel('手机号').fill(demoUsers.linMu.mobile);
  await page.getByLabel('密码').fill(demoUsers.linMu.password);
  await page.getByRole('button', { name: '登录' }).click();
  await page.waitForURL('/messages');
  await checkScreen(page, 'messages');

  const second = await openWindow('/login');
  await second.waitForURL('/messages');
});
