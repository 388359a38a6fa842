import { expect } from 'vitest';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu } = demoUsers;

journey('a user applies for the agency of a province, and follows what becomes of it', async ({ service, openProfile }) => {
  const page = await openProfile(linMu).openWindow('/profile');
  await page.getByRole('link', { name: '区域代理' }).click();
  await expect.poll(() => page.getByLabel('联系电话').inputValue()).toBe(linMu.mobile);
  await page.getByLabel('联系人姓名').fill('林');
  await page.getByLabel('联系人姓名').press('Enter');
  await page.getByText('请填写联系人姓名（2-32 个字）').waitFor();
  await page.getByText('请选择意向省份', { exact: true }).waitFor();
  await page.getByRole('button', { name: '企业' }).click();
  await checkScreen(page, 'agency-apply');

  await page.getByLabel('联系人姓名').fill('林沐');
  await page.getByLabel('意向省份').selectOption('上海市');
  await page.getByLabel('企业名称').fill('沐设计工作室');
  // What was typed is still there after a reload.
  await page.reload();
  await expect.poll(() => page.getByLabel('企业名称').inputValue()).toBe('沐设计工作室');
  await page.getByRole('button', { name: '提交申请' }).click();
  await page.getByText('总部会尽快与你联系').waitFor();
  await page.getByText('138****8000').waitFor();
  await checkScreen(page, 'agency-open');

  service.control.agency.move(linMu.id, 'declined', '该省已有代理商。');
  await page.reload();
  await page.getByText('未合作').waitFor();
  expect(await page.getByLabel('联系人姓名').inputValue()).toBe('');
});

journey('a user shares with the agency of their province, and takes that back', async ({ service, openProfile }) => {
  const page = await openProfile(linMu).openWindow('/profile');
  await page.getByRole('link', { name: '信息共享' }).click();
  // Whoever reads the new text agrees to that one.
  await page.getByText('1.0', { exact: true }).waitFor();
  service.control.agency.publishConsent({ version: '2.0' });
  await page.getByRole('button', { name: '查看授权书全文' }).click();
  await page.getByText('版本 2.0').waitFor();
  await page.getByText('2.0', { exact: true }).waitFor();
  await checkScreen(page, 'agency-sharing');
  await page.getByRole('button', { name: '同意共享' }).click();
  await page.getByText('已同意共享。').waitFor();
  await page.getByText('你已同意向区域代理商共享信息').waitFor();
  await page.getByRole('button', { name: '撤回同意' }).click();
  await page.getByRole('button', { name: '确认撤回' }).click();
  await page.getByText('已撤回。').waitFor();
  await page.getByText('你已撤回，不会再被分配给代理商').waitFor();
  await page.getByRole('button', { name: '同意共享' }).waitFor();
});

journey('somebody who was never asked is asked once, in the personal centre', async ({ openProfile }) => {
  const page = await openProfile(demoPeople.heJing).openWindow('/profile');
  const question = page.getByRole('dialog', { name: '区域代理商信息共享' });
  await question.waitFor();
  await checkScreen(page, 'agency-prompt');
  await page.keyboard.press('Escape');
  await question.waitFor({ state: 'detached' });
  await page.getByRole('link', { name: '账户隐私' }).click();
  await page.getByRole('switch').first().waitFor();
  await page.goBack();
  await question.getByRole('button', { name: '不同意' }).click();
  await page.getByText('已记录你的选择：不共享。你可以照常使用全部功能。').waitFor();
  await page.getByRole('link', { name: '信息共享' }).click();
  await page.getByText('你选择了不共享').waitFor();
});
