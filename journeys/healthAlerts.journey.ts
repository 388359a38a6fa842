import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { staySignedIn } from '#local-service/testClient.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, chenYu, wangLan } = demoUsers;
const contact = { contactName: '陈屿', contactPhone: chenYu.mobile, relationship: '朋友', priority: 1, status: 1 };

journey('the people to tell are added, changed and taken off the list', async ({ service, openProfile }) => {
  const page = await openProfile(linMu).openWindow('/health/emergency-contacts');
  await page.getByText('还没有紧急联系人').waitFor();
  await page.getByRole('button', { name: '添加联系人' }).click();
  await page.getByLabel('姓名').fill('陈屿');
  await page.getByLabel('电话').fill('139-0');
  await page.getByRole('button', { name: '添加', exact: true }).click();
  await page.getByText('请填写有效号码').waitFor();
  await page.getByLabel('电话').and(page.locator(':focus')).waitFor();
  await checkScreen(page, 'health-contacts-form');
  await page.getByLabel('电话').fill(chenYu.mobile);
  await page.keyboard.press('Enter');
  await page.getByText('联系人已添加').waitFor();

  service.control.health.raise(linMu.id);
  await page.getByRole('button', { name: '编辑 陈屿' }).click();
  await page.getByRole('switch').click();
  await page.getByRole('button', { name: '保存修改' }).click();
  await page.getByText('联系人已更新').waitFor();
  await page.getByText('已停用', { exact: true }).waitFor();
  await page.getByText('健康告警只会通知你本人，不会有人收到短信。').waitFor();
  await page.getByText('SOS 紧急报警 · 短信、站内通知').waitFor();
  await checkScreen(page, 'health-contacts');

  await page.getByRole('button', { name: '删除 陈屿' }).click();
  await page.getByRole('button', { name: '删除联系人' }).click();
  await page.getByText('已删除联系人「陈屿」').waitFor();
  await page.getByText('还没有紧急联系人').waitFor();
});

journey('an alarm brings the wearer and her contact to the same alert, until one of them ends it', async ({ service, openProfile }) => {
  const lin = await openProfile(linMu).openWindow('/health/emergency-contacts');
  await lin.getByRole('button', { name: '添加联系人' }).click();
  await lin.getByLabel('姓名').fill('陈屿');
  await lin.getByLabel('电话').fill(chenYu.mobile);
  await lin.keyboard.press('Enter');
  await lin.getByText('联系人已添加').waitFor();

  // He is writing a post, where there is no bell.
  const chen = await openProfile(chenYu).openWindow('/community/publish');
  await chen.getByLabel('帖子正文').waitFor();
  service.control.health.raise(linMu.id);
  await lin.getByRole('button', { name: /^通知/ }).click();
  await lin.getByRole('link', { name: '查看告警' }).click();
  await lin.getByRole('link', { name: /138/ }).waitFor();
  await checkScreen(lin, 'health-alert');

  await chen.getByRole('status').getByRole('link', { name: '查看告警' }).click();
  await chen.getByText('你被设置为对方的紧急联系人').waitFor();
  await checkScreen(chen, 'health-alert-contact');
  await chen.getByRole('button', { name: '我已联系对方，确认安全' }).click();
  await confirm(chen);
  await chen.getByText('已确认对方安全，告警已结束。').waitFor();

  await comeBackTo(lin);
  await lin.getByText(/^已确认安全\s· /).waitFor();
  expect(await lin.getByRole('button', { name: '我已安全' }).count()).toBe(0);

  const secondId = service.control.health.raise(linMu.id);
  await chen.goto(`/health/alerts/${secondId}`);
  await chen.getByRole('link', { name: '在通讯录中联系林沐' }).click();
  // Of all his friends the one who calls for help.
  await expect.poll(() => chen.getByRole('searchbox', { name: /^搜索联系人/ }).inputValue()).toBe('林沐');
  await chen.getByRole('button', { name: '发消息' }).first().click();
  await chen.getByRole('heading', { name: '林沐' }).waitFor();

  await lin.goto(`/health/alerts/${secondId}`);
  await lin.getByRole('button', { name: '我已安全' }).click();
  await confirm(lin);
  await lin.getByText('已确认安全，告警已结束').waitFor();
  await checkScreen(lin, 'health-alert-ended');
  await lin.goto('/messages');
  await lin.getByRole('button', { name: /^健康提醒/ }).click();
  await lin.getByRole('log').getByText('SOS 紧急报警').first().waitFor();
  await lin.getByRole('log').getByText('告警已结束').last().waitFor();
});

journey(
  'a lost answer holds back the next change of the contacts until they were looked at',
  async ({ service, openProfile, allowError }) => {
    allowError(/ERR_EMPTY_RESPONSE/);
    const page = await openProfile(linMu).openWindow('/health/emergency-contacts');
    service.control.next({ method: 'POST', path: 'emergency-contact' }, { lose: 'answer' });
    await page.getByRole('button', { name: '添加联系人' }).click();
    await page.getByLabel('姓名').fill('陈屿');
    await page.getByLabel('电话').fill(chenYu.mobile);
    await page.keyboard.press('Enter');
    await page.getByText('上次操作回执未确认。').waitFor();
    await checkScreen(page, 'health-contacts-unconfirmed');
    await page.reload();
    await page.getByRole('button', { name: '编辑 陈屿' }).waitFor();
    expect(await page.getByRole('button', { name: '添加联系人' }).isDisabled()).toBe(true);

    await page.getByRole('button', { name: '刷新核对后开始新操作' }).click();
    await confirm(page);
    await page.locator(':focus').getByText('已核对，可以开始新的操作').waitFor();
    await page.getByRole('button', { name: '添加联系人' }).click();
    expect(await page.getByLabel('姓名').inputValue()).toBe('');
    await page.getByRole('button', { name: '取消' }).click();
    await page.getByRole('button', { name: '删除 陈屿' }).click();
    await page.getByRole('button', { name: '删除联系人' }).click();
    await page.getByText('已删除联系人「陈屿」').waitFor();
    await page.getByText('还没有紧急联系人').waitFor();
    expect(service.control.requests({ method: 'POST', path: 'emergency-contact' })).toHaveLength(1);
  },
);

journey(
  'whom to call stays on the page whatever fails, and all who confirm learn that it is over',
  async ({ service, openProfile, allowError }) => {
    allowError(/ERR_EMPTY_RESPONSE|409|503/);
    const chen = await staySignedIn(service, chenYu);
    await (await staySignedIn(service, linMu))('POST health/emergency-contact', contact);
    const alertId = service.control.health.raise(linMu.id);
    const page = await openProfile(linMu).openWindow(`/health/alerts/${alertId}`);
    const number = page.getByRole('link', { name: /：138/ });
    await number.waitFor();
    // The page reads every few seconds by itself, too.
    const failing = service.control.next({ path: 'contact-view' }, { status: 503, msg: '服务繁忙', times: Number.POSITIVE_INFINITY });
    await page.getByRole('button', { name: '刷新', exact: true }).click();
    await page.getByText(/^以下内容读取于/).waitFor();
    await page.getByText('服务繁忙').waitFor();
    expect(await number.getAttribute('href')).toBe(`tel:${chenYu.mobile}`);
    await checkScreen(page, 'health-alert-stale');
    failing.release();

    // The first press is lost on its way. While the second one is asked about, the contact is faster.
    service.control.next({ path: 'confirm-safe' }, { lose: 'request' });
    await page.getByRole('button', { name: '我已安全' }).click();
    await confirm(page);
    await page.getByText('网络连接失败').waitFor();
    await page.getByRole('button', { name: '我已安全' }).click();
    await chen(`POST risk/event/${alertId}/confirm-safe`, {});
    await confirm(page);
    await page.getByText('告警已结束，可能已由紧急联系人确认安全。').waitFor();
    const [first, second] = service.control.requests({ path: 'confirm-safe' }).filter(({ userId }) => userId === linMu.id);
    expect(second?.headers['x-request-id']).toBe(first?.headers['x-request-id']);
  },
);

journey(
  'of two contacts both come to help, and whoever was added later is not said to have been told',
  async ({ service, openProfile }) => {
    const client = await staySignedIn(service, linMu);
    await client('POST health/emergency-contact', contact);
    await client('POST health/emergency-contact', { ...contact, contactName: '王岚', contactPhone: wangLan.mobile, priority: 2 });
    const alertId = service.control.health.raise(linMu.id);
    await client('POST health/emergency-contact', { ...contact, contactName: '许诺', contactPhone: '13612341234', priority: 3 });

    const lin = await openProfile(linMu).openWindow(`/health/alerts/${alertId}`);
    const rowOf = (name: string) => lin.getByRole('listitem').filter({ hasText: name });
    await rowOf('王岚')
      .getByText(/^已送达/)
      .waitFor();
    await rowOf('许诺').getByText('没有提醒记录，请直接拨打电话').waitFor();
    await rowOf('急救电话').getByRole('link', { name: '拨打 120' }).waitFor();

    const [chen, wang] = [await openProfile(chenYu).openWindow('/notifications'), await openProfile(wangLan).openWindow('/notifications')];
    for (const page of [chen, wang]) {
      await page.getByRole('link', { name: '查看告警' }).first().click();
      await page.getByRole('button', { name: '我已联系对方，确认安全' }).click();
    }
    await confirm(wang);
    await wang.getByText('已确认对方安全，告警已结束。').waitFor();
    await confirm(chen);
    await chen.getByText('告警已结束，可能已由对方或其他紧急联系人确认安全。').waitFor();
    await comeBackTo(lin);
    await lin.getByText(/^已确认安全\s· /).waitFor();
  },
);

journey('an alert of somebody else is not shown', async ({ service, openProfile }) => {
  const alertId = service.control.health.raise(linMu.id);
  const page = await openProfile(chenYu).openWindow(`/health/alerts/${alertId}`);
  await page.getByText('无法查看这条告警').waitFor();
  await checkScreen(page, 'health-alert-denied');
});

const confirm = (page: Page) => page.getByRole('dialog').getByRole('button', { name: '确认' }).click();
const comeBackTo = (page: Page) => page.evaluate(() => window.dispatchEvent(new Event('focus')));
