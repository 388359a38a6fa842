import type { Page } from 'playwright-core';

/** Writes a task as a form, with all that it needs for its review. */
export async function fillTaskForm(page: Page): Promise<void> {
  await page.getByLabel('任务名称').fill('商品文案翻译');
  await page.getByLabel('任务目标').fill('600 个商品的标题和卖点，译成英文');
  await page.getByLabel('验收标准').fill('抽检 60 条，错误不超过 2 条');
  await page.getByLabel('任务预算').fill('12800');
  await page.getByLabel('总体工期数值').fill('14');
}
