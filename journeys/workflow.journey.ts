import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, zhouYining } = demoUsers;
const address = '/tasks/publish/workflow';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const say = async (page: Page, text: string) => {
  await page.getByLabel('补充需求').fill(text);
  await press(page, '发送');
};
const confirm = async (page: Page) => {
  await press(page, '核对并确认');
  await press(page, '确认提交');
};

journey('a confirmed plan is submitted once, though the answer was lost', async ({ openProfile, service, allowError }) => {
  service.control.workflow.simulate();
  const page = await openProfile(linMu).openWindow(address);
  await checkScreen(page, 'workflow-start');
  await press(page, '开始或继续任务');
  await page.getByText('需要完成什么？').waitFor();
  await say(page, '整理 600 条商品文案并译成英文，预算 1.2 万元，20 天内完成');
  await page.getByText('怎样算完成？').waitFor();
  await say(page, '抽检 60 条，错误不超过 2 条');
  await press(page, '拟定方案和节点');
  await page.getByText('候选方案', { exact: true }).waitFor();
  await checkScreen(page, 'workflow-plan');
  await press(page, '采纳候选方案到草稿');
  await press(page, '生成送审预览');
  await page.getByRole('button', { name: '核对并确认' }).waitFor();

  allowError(/events/);
  service.control.next({ path: '/events' }, { lose: 'answer' });
  await confirm(page);
  await page.getByText('上次操作未取得有效回执，请先刷新核对。').waitFor();
  expect(await page.getByRole('button', { name: '我的协作任务' }).isDisabled()).toBe(true);
  await checkScreen(page, 'workflow-unconfirmed');
  await page.reload();
  await page.getByText('已收到业务回执').waitFor();
  expect(await page.getByText('上次操作未取得有效回执').count()).toBe(0);
  expect(service.control.requests({ method: 'POST', path: '/events' }).filter(({ body }) => body.kind === 'confirm')).toHaveLength(1);

  for (const step of ['模拟审核通过', '模拟资金托管', '模拟上架']) await press(page, step);
  await page.getByLabel('受邀参与者编号').fill('陈屿');
  await press(page, '模拟邀请');
  await press(page, '模拟接受邀请');
  await page.getByLabel('交付说明').fill('600 条文案，中英文各一列');
  await press(page, '模拟提交交付');
  await press(page, '模拟验收当前版本');
  await page.getByText('已完成', { exact: true }).waitFor();
  await press(page, '查看流水');
  await page.getByText(/林沐 · 模拟验收当前版本/).waitFor();
  await checkScreen(page, 'workflow-done');
});

journey('a case becomes a task of the platform, and follows it', async ({ openProfile, service }) => {
  const page = await openProfile(linMu).openWindow(address);
  await press(page, '开始或继续任务');
  await page.getByText('需要完成什么？').waitFor();
  await say(page, '整理 600 条商品文案，预算 3000 元，两周内完成。验收标准：抽检 60 条，错误不超过 2 条');
  await press(page, '生成送审预览');
  await confirm(page);
  await page.getByText('待审核', { exact: true }).waitFor();
  const link = page.getByRole('link', { name: '进入任务详情' });
  const taskId = (await link.getAttribute('href'))?.split('/').at(-1) ?? '';
  service.control.reviews.approve('task', BigInt(taskId));
  await press(page, '读取履约进度');
  await page.getByText('待托管', { exact: true }).waitFor();
  await link.click();
  await page
    .getByRole('heading', { name: /600 条商品文案/ })
    .first()
    .waitFor();
});

journey('a repair is registered by its reporter and dispatched by the staff, who see it in their queue', async ({ openProfile }) => {
  const reporter = await openProfile(linMu).openWindow(address);
  await reporter.getByText('设施报修（模拟）').click();
  await press(reporter, '开始或继续任务');
  for (const answer of ['三楼茶水间', '水龙头漏水', '工作日 9 点到 18 点', '仅维修员']) {
    await reporter.getByText('？').waitFor();
    await say(reporter, answer);
    await reporter.locator('dd').filter({ hasText: answer }).waitFor();
  }
  await press(reporter, '生成送审预览');
  await confirm(reporter);
  await reporter.getByRole('status').filter({ hasText: '已登记' }).waitFor();

  const staff = await openProfile(zhouYining).openWindow(`${address}?ops=1`);
  await press(staff, '我的协作任务');
  await press(staff, '人工待办');
  await staff.getByRole('button', { name: '水龙头漏水 · 已登记' }).click();
  await staff.getByLabel('模拟维修员编号').fill('R-12');
  await press(staff, '模拟派工');
  await staff.getByRole('status').filter({ hasText: '已派工' }).waitFor();
  await press(staff, '读取运营指标');
  await staff.getByText('未完成命令').waitFor();
  await checkScreen(staff, 'workflow-staff');

  await press(reporter, '刷新状态');
  await reporter.getByRole('status').filter({ hasText: '已派工' }).waitFor();
});

journey('a value that cannot be is refused where it was typed, and the staff can mend what the user cannot', async ({ openProfile }) => {
  const page = await openProfile(linMu).openWindow(address);
  await press(page, '开始或继续任务');
  await page.getByText('修改字段').click();
  await page.getByRole('combobox', { name: '字段', exact: true }).selectOption('返工次数');
  await page.getByLabel('新字段值').fill('9');
  await press(page, '保存修改');
  await page.getByText('请输入 0 至 5 的整数').waitFor();
  await checkScreen(page, 'workflow-edit');
  await page.getByLabel('新字段值').fill('3');
  await press(page, '保存修改');
  await page.locator('dt', { hasText: '返工次数' }).waitFor();
  await press(page, '转人工处理');
  await page.getByText(/等待人工处理/).waitFor();

  const staff = await openProfile(zhouYining).openWindow(`${address}?queue=1`);
  await press(staff, '人工待办');
  await staff.getByRole('list', { name: '人工待办' }).getByRole('button').click();
  await press(staff, '认领处理');
  await staff.getByText('修改字段').click();
  await staff.getByLabel('新字段值').fill('翻译产品手册');
  await press(staff, '完成处理并交还客户');
  await staff.getByText(/等待补充/).waitFor();

  await press(page, '刷新状态');
  await page.getByText('翻译产品手册').first().waitFor();
  await press(page, '取消任务');
  await press(page, '确认取消');
  await press(page, '新建任务');
  await page.getByText('需要完成什么？').waitFor();
});
