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
