import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, zhouYining, zhaoKe } = demoUsers;

journey('somebody joins a group by the token that its owner shared', async ({ openProfile }) => {
  const owners = await openProfile(zhouYining).openWindow('/messages');
  await owners.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await owners.getByRole('button', { name: /^养老服务小程序原型/ }).click();
  await owners.getByRole('button', { name: '复制群邀请口令' }).click();
  await owners.getByText('群邀请口令已复制到剪贴板').waitFor();
  const token = await owners.evaluate(() => navigator.clipboard.readText());

  const guests = await openProfile(zhaoKe).openWindow('/messages?section=groups');
  await guests.getByRole('button', { name: '凭邀请口令加入群聊' }).click();
  await guests.getByLabel('群邀请口令').fill(`快来加入，口令 ${token} 七天内有效`);
  await guests.keyboard.press('Enter');
  await guests.getByText('已加入群聊').waitFor();
  await guests.getByRole('heading', { name: '养老服务小程序原型' }).waitFor();
  await owners.getByRole('log').getByText('赵可通过邀请口令加入了群聊').waitFor();
  await owners.getByRole('listitem').filter({ hasText: '赵可' }).waitFor();
});

journey('who is removed from a group while writing there does not go on in another conversation', async ({ openProfile }) => {
  const members = await openProfile(linMu).openWindow('/messages');
  await members.getByRole('button', { name: /^养老服务小程序原型/ }).click();
  await members.getByLabel('消息内容').pressSequentially('我觉得');

  const owners = await openProfile(zhouYining).openWindow('/messages');
  await owners.getByRole('button', { name: /^养老服务小程序原型/ }).click();
  await owners.getByRole('listitem').filter({ hasText: '林沐' }).getByRole('button', { name: '移出' }).click();
  await owners.getByRole('button', { name: '移出群聊' }).click();

  await members.getByRole('heading', { name: '养老服务小程序原型' }).waitFor({ state: 'detached' });
  await members.keyboard.type('报价太高了');
  expect(await members.getByLabel('消息内容').inputValue()).toBe('');
});

/** What one opens in a group, by the name of its screen. */
const screens: Readonly<Record<string, (page: Page) => Promise<void>>> = {
  'group-details': (page) => page.getByRole('button', { name: '移出' }).first().waitFor(),
  'invite-members': (page) => page.getByRole('button', { name: '邀请成员' }).click(),
  async 'schedule-message'(page) {
    await page.getByLabel('消息内容').fill('明天上午九点到站里');
    await page.getByRole('button', { name: '定时发送' }).click();
  },
};

for (const [name, show] of Object.entries(screens)) {
  journey(`${name} looks right and works by keyboard`, async ({ openProfile }) => {
    const page = await openProfile(linMu).openWindow('/messages');
    await page.getByRole('button', { name: /^养老服务小程序原型/ }).click();
    await show(page);
    await checkScreen(page, name);
  });
}
