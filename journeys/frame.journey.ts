import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { demoTasks } from '#local-service/families/tasks/demo/stories.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

journey('a theme and the language hold after a reload and in other windows', async ({ openProfile }) => {
  const { openWindow } = openProfile(demoUsers.linMu);
  const page = await openWindow('/profile/themes');
  const second = await openWindow('/capabilities');
  await page.getByRole('button', { name: '08 祖母绿 × 奶茶杏' }).waitFor();
  await checkScreen(page, 'themes');
  await page.getByRole('button', { name: '08 祖母绿 × 奶茶杏' }).click();
  await page.getByRole('button', { name: '深色' }).click();
  await page.getByRole('button', { name: '应用主题' }).click();
  await page.getByText('主题已应用').waitFor();
  await page.locator('header').getByLabel('显示语言').selectOption('English');
  await second.getByRole('heading', { name: 'Skills market' }).waitFor();

  await page.reload();
  await page.getByRole('heading', { name: 'My account' }).waitFor();
  expect(await page.evaluate(() => ({ ...document.documentElement.dataset }))).toEqual({ theme: '08', mode: 'dark' });
});

journey('the frame leads everywhere by keyboard', async ({ openProfile }) => {
  const page = await openProfile(demoUsers.linMu).openWindow('/tasks');
  await page.getByRole('button', { name: '通知，3 条未读' }).waitFor();
  await checkScreen(page, 'frame');

  await page.getByRole('button', { name: '云 FDE' }).press('Enter');
  await page.waitForURL('/cloud-fde');
  // The heading tells of the new page, and Tab leads from there into it.
  await page.locator('h1:focus').getByText('云 FDE').waitFor();
  expect(await page.title()).toBe('云 FDE · Telvaro管家');
  await page.getByRole('link', { name: '我的服务' }).waitFor();
  await page.keyboard.press('Tab');
  await page.getByRole('main').locator(':focus').waitFor();
  await page.getByRole('button', { name: 'Telvaro社区' }).press('Enter');
  await page.waitForURL('/community');

  await page.keyboard.press('Control+k');
  await checkScreen(page, 'command-palette');
  await page.keyboard.type('fbrw');
  await page.keyboard.press('Enter');
  await page.waitForURL('/tasks/publish');
  await page.keyboard.press('Control+k');
  await page.keyboard.type('加好友');
  await page.keyboard.press('Enter');
  await page.getByRole('region', { name: '添加好友' }).getByLabel('手机号').waitFor();
});

journey('an address that leads nowhere leads back', async ({ openProfile }) => {
  const page = await openProfile(demoUsers.linMu).openWindow('/nowhere');
  await page.getByText('页面地址无效或已调整').waitFor();
  await checkScreen(page, 'not-found');
  await page.getByRole('link', { name: '返回工作台' }).click();
  await page.waitForURL('/messages');
});

journey('a double click on the way back leads back one page, not two', async ({ openProfile }) => {
  const page = await openProfile(demoUsers.linMu).openWindow(`/tasks/${demoTasks.newcomerAnswers.id}/final-confirmation`);
  await page.getByRole('link', { name: '返回任务详情' }).click();
  await page.getByRole('link', { name: '返回', exact: true }).waitFor();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  expect(await page.evaluate(() => location.pathname)).toBe(`/tasks/${demoTasks.newcomerAnswers.id}`);
});

journey('what the service wants confirmed waits for the answer', async ({ service, openProfile }) => {
  const page = await openProfile(demoUsers.linMu).openWindow('/tasks');
  service.control.agentFlow.askBefore({ method: 'PUT', path: 'settings/mine' }, '确认修改显示模式？');
  await page.getByRole('button', { name: '切换到暗色' }).press('Enter');
  await page.getByRole('dialog', { name: '请确认操作' }).waitFor();
  await checkScreen(page, 'question');
  await page.getByRole('button', { name: '确认' }).press('Enter');
  await page.getByRole('button', { name: '切换到亮色' }).waitFor();
});

journey('a small window has its navigation in a menu', async ({ openProfile }) => {
  const page = await openProfile(demoUsers.linMu).openWindow('/tasks');
  await page.setViewportSize({ width: 400, height: 800 });
  const community = page.getByRole('button', { name: 'Telvaro社区' });
  await page.getByRole('button', { name: '查看主导航' }).dblclick();
  await community.waitFor();
  await page.keyboard.press('Escape');
  await community.waitFor({ state: 'hidden' });
  await page.keyboard.press('Enter');
  await community.click();
  await page.waitForURL('/community');
  await community.waitFor({ state: 'hidden' });
});

journey('the desktop window obeys its buttons in front of a dialog', async ({ openProfile }) => {
  const page = await openProfile(demoUsers.linMu).openWindow('/tasks');
  await page.addInitScript(() => {
    const obeyed: string[] = [];
    const take = (command: string) => async () => void obeyed.push(command);
    const windowControls = {
      getMaximized: async () => true,
      onMaximizedChange: () => () => undefined,
      minimize: take('minimize'),
      maximizeOrRestore: take('restore'),
      close: take('close'),
    };
    Object.assign(window, { obeyed, telvaroDesktop: { windowControls } });
  });
  await page.reload();
  await page.getByRole('button', { name: '还原' }).waitFor();
  await checkScreen(page, 'title-bar');

  await page.getByRole('button', { name: '快速跳转或执行指令' }).click();
  const palette = page.getByRole('dialog', { name: '全局指令中心' });
  for (const name of ['最小化', '还原', '关闭窗口']) await palette.getByRole('button', { name }).click();
  expect(await page.evaluate('obeyed')).toEqual(['minimize', 'restore', 'close']);
  await page.keyboard.type('云fde');
  await page.keyboard.press('Enter');
  await page.waitForURL('/cloud-fde');
});

journey('a button that was locked while it worked has the focus again, unless its user has gone on', async ({ openProfile, service }) => {
  const { linMu } = demoUsers;
  const unpaid = service.state.tasks.tasks.find(({ stage, publisherId }) => stage === 'pending_escrow' && publisherId === linMu.id);
  const page = await openProfile(linMu).openWindow(`/tasks/${unpaid?.id}`);
  const refresh = page.getByRole('button', { name: '刷新托管状态' });
  await expect.poll(() => refresh.isEnabled()).toBe(true);
  const isFocused = () => refresh.evaluate((button) => button === document.activeElement);
  const order = { method: 'GET', path: '/latest' };
  const pressAnd = async (meanwhile?: () => Promise<void>) => {
    const reading = service.control.next(order, { hold: 'answer' });
    await refresh.press('Enter');
    await reading.struck;
    await expect.poll(isFocused).toBe(false);
    await meanwhile?.();
    reading.release();
    await expect.poll(() => refresh.isEnabled()).toBe(true);
  };
  await pressAnd();
  await expect.poll(isFocused).toBe(true);

  // A key that is still held presses nothing again.
  const before = service.control.requests(order).length;
  for (let times = 0; times < 5; times += 1) {
    await page.keyboard.down('Enter');
    await expect.poll(isFocused).toBe(true);
  }
  await page.keyboard.up('Enter');
  expect(service.control.requests(order)).toHaveLength(before + 1);

  await pressAnd(() => page.getByRole('heading', { level: 1 }).click());
  // By the time that three more pictures were drawn it would have come back.
  const nextPicture = () => page.evaluate(() => new Promise((resolve) => requestAnimationFrame(resolve)));
  for (let pictures = 0; pictures < 3; pictures += 1) await nextPicture();
  expect(await isFocused()).toBe(false);
});
