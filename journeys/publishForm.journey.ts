import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu } = demoUsers;

journey('a task is written as a form', async ({ openProfile }) => {
  const page = await openProfile(linMu).openWindow('/tasks/publish/regular');
  await page.getByRole('button', { name: '下一步：任务材料' }).click();
  await page.getByText('请填写任务名称').first().waitFor();
  await checkScreen(page, 'publish-form-errors');
  await page.getByLabel('任务名称').fill('跨境电商独立站商品文案整理与翻译');
  await page.getByLabel('任务目标').fill('独立站准备在十月上新 600 个家居与收纳商品，需要整理成同一格式，并给出英文版本。');
  await page.getByLabel('验收标准').fill('抽检 60 条，错误不超过 2 条');
  await page.getByLabel('任务预算').fill('12800');
  await page.getByLabel('总体工期数值').fill('14');
  await page.getByRole('button', { name: '保存草稿' }).click();
  await page.getByText('草稿已保存到账号，已重新读取确认。任务尚未发布。').waitFor();
  await checkScreen(page, 'publish-form');
  await page.getByRole('button', { name: '下一步：任务材料' }).click();
  await page.getByRole('heading', { name: '任务材料' }).first().waitFor();
  await checkScreen(page, 'publish-materials');
});

journey('whoever wants to publish says first which task it is about', async ({ openProfile, service }) => {
  const page = await openProfile(linMu).openWindow('/tasks');
  await page.getByRole('button', { name: '发布任务' }).first().click();
  await page.waitForURL('**/tasks/publish/chat');
  await page.getByRole('tab', { name: '常规发布' }).click();
  await page.getByRole('textbox', { name: '任务名称' }).fill('官网改版');
  await page.getByRole('button', { name: '保存草稿' }).click();
  await page.getByText('草稿已保存到账号，已重新读取确认。任务尚未发布。').waitFor();
  await page.getByRole('textbox', { name: '任务目标' }).fill('还没保存的目标');

  const elsewhere = await openProfile(linMu).openWindow('/tasks/publish/chat');
  const question = elsewhere.getByText('找到账号里已有的任务草稿，要继续这段对话吗？');
  await question.waitFor();
  await checkScreen(elsewhere, 'publish-gate');
  await elsewhere.getByRole('button', { name: '继续原任务' }).click();
  await question.waitFor({ state: 'detached' });
  await elsewhere.getByRole('tab', { name: '常规发布' }).click();
  await expect.poll(() => elsewhere.getByLabel('任务名称').inputValue()).toBe('官网改版');

  await page.getByRole('link', { name: '返回' }).click();
  await page.getByRole('button', { name: '发布任务' }).first().click();
  await page.getByRole('dialog', { name: '继续上次，还是重新发起？' }).getByText('官网改版').waitFor();
  await checkScreen(page, 'publish-entry');
  await page.getByRole('button', { name: '继续上次' }).click();
  await page.waitForURL('**/tasks/publish/chat');
  await page.getByRole('tab', { name: '常规发布' }).click();
  await expect.poll(() => page.getByRole('textbox', { name: '任务目标' }).inputValue()).toBe('还没保存的目标');

  // The user changes it in another window meanwhile.
  await page.getByRole('button', { name: '保存草稿' }).click({ trial: true });
  service.control.publishing.rename(linMu.id, '官网改版第二期');
  await page.getByRole('button', { name: '保存草稿' }).click();
  await page.getByRole('button', { name: '恢复本机副本' }).waitFor();
  await checkScreen(page, 'publish-choice');
  await page.getByRole('button', { name: '继续上次' }).click();
  await expect.poll(() => page.getByRole('textbox', { name: '任务名称' }).inputValue()).toBe('官网改版第二期');
  await page.getByText('查看切换前本机副本').click();
  await page.getByText('还没保存的目标').waitFor();
  await page.getByRole('button', { name: '重新发起' }).click();
  await page.getByRole('dialog', { name: '重新发起任务' }).getByRole('button', { name: '确认' }).click();
  await page.getByText('已重新发起。上一轮任务保留在我的任务中。').waitFor();
  await expect.poll(() => page.getByRole('textbox', { name: '任务名称' }).inputValue()).toBe('');
});
