import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, zhaoKe, wangLan } = demoUsers;

journey('a plan is bought with points, which were bought with money', async ({ service, openProfile }) => {
  service.control.books.give(linMu.id, 100_000n);
  const page = await openProfile(linMu).openWindow('/billing?view=plans');
  const dialog = page.getByRole('dialog');
  await page.getByRole('button', { name: '¥200 · 20,000点' }).click();
  await dialog.getByRole('button', { name: '确认购买' }).click();
  await page.getByText('积分已到账。').waitFor();
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('¥200 · 20,000点');

  await page.getByRole('article').filter({ hasText: '专业' }).getByRole('button', { name: '购买套餐' }).click();
  await dialog.getByText('9,900 点').waitFor();
  await checkScreen(page, 'billing-buy');
  await dialog.getByRole('button', { name: '确认购买' }).click();
  await page.getByText('当前套餐').waitFor();
  await checkScreen(page, 'billing-plans');
  await page.getByRole('link', { name: '用量概览' }).click();
  await page.getByText('执行供给可用').waitFor();
  await checkScreen(page, 'billing-overview');
});

journey('an AI job is run at the expense of a plan', async ({ openProfile }) => {
  const page = await openProfile(wangLan).openWindow('/billing');
  const dialog = page.getByRole('dialog');
  await page.getByRole('button', { name: '发起AI任务' }).click();
  await page.getByRole('textbox', { name: 'AI任务需求' }).fill('合并三家门店 9 月订单表并给出补货建议');
  // So much is left of the plan's five hours.
  await page.getByRole('spinbutton', { name: '本任务最高授权积分' }).fill('700');
  await page.getByRole('button', { name: '预览扣点并执行' }).click();
  await dialog.getByText('套餐预占').waitFor();
  await checkScreen(page, 'billing-run');
  await dialog.getByRole('button', { name: '确认预算并执行' }).click();
  const job = page.getByRole('row').filter({ hasText: '合并三家门店' });
  // Nobody presses anything: the page follows the job by itself.
  await job.getByText('已完成').waitFor();
  await job.getByRole('cell', { name: '280', exact: true }).waitFor();
  await checkScreen(page, 'billing-jobs');
  await job.getByRole('button', { name: '查看明细' }).click();
  await dialog.getByText('已完成：合并三家门店').waitFor();
  await checkScreen(page, 'billing-job');
});

journey('a paid order is refunded once, though the answer is lost', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  service.control.books.give(linMu.id, 20_000n);
  const page = await openProfile(linMu).openWindow('/billing?view=plans');
  const dialog = page.getByRole('dialog');
  const purchase = { method: 'POST', path: '/billing/orders' };
  service.control.next(purchase, { lose: 'answer' });
  await page.getByRole('button', { name: '¥50 · 5,000点' }).click();
  await dialog.getByRole('button', { name: '确认购买' }).click();
  // The account's own records tell what the answer did not.
  await page.getByText('「充值¥50」已有结果，无需再次提交，请核对最新状态。').waitFor();
  expect(service.state.books.balances.get(`points ${linMu.id}`)).toBe(5_000n);

  await page.getByRole('link', { name: '订单与退款' }).click();
  const order = page.getByRole('row').filter({ hasText: '充值 ¥50' });
  await order.getByText('已支付').waitFor();
  await checkScreen(page, 'billing-orders');
  service.control.next({ method: 'POST', path: /\/refund$/ }, { lose: 'request' });
  await order.getByRole('button', { name: '预览退款' }).click();
  await dialog.getByText('退款人民币口径').waitFor();
  await dialog.getByRole('button', { name: '确认退款' }).click();
  await dialog.getByText('请核对记录后重试，填写内容已保留。').waitFor();
  await checkScreen(page, 'billing-refund');
  await dialog.getByRole('button', { name: '确认退款' }).click();
  await order.getByText('已退款').waitFor();

  const refunds = service.control.requests({ method: 'POST', path: /\/refund$/ });
  expect(new Set(refunds.map(({ body }) => body.requestId)).size).toBe(1);
  expect([service.control.requests(purchase).length, service.state.books.balances.get(`points ${linMu.id}`)]).toEqual([1, 0n]);

  await order.getByRole('button', { name: '申请售后复核' }).click();
  await dialog.getByRole('textbox').fill('到账比预期晚');
  await dialog.getByRole('button', { name: '确认' }).click();
  await page.getByRole('cell', { name: '到账比预期晚' }).waitFor();
});

journey('a purchase that nobody heard of is told after a reload, and not made again', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  service.control.books.give(linMu.id, 20_000n);
  const { openWindow } = openProfile(linMu);
  const page = await openWindow('/billing?view=plans');
  const other = await openWindow('/billing?view=plans');
  const dialog = page.getByRole('dialog');
  const option = page.getByRole('button', { name: '¥50 · 5,000点' });
  const purchase = { method: 'POST', path: '/billing/orders' };
  await other.getByRole('button', { name: '¥10 · 1,000点' }).click();
  await other.getByRole('dialog').getByText('价格版本').waitFor();
  await option.click();
  await dialog.getByText('价格版本').waitFor();
  service.control.next(purchase, { lose: 'request' });
  await dialog.getByRole('button', { name: '确认购买' }).click();
  await dialog.getByText('请核对记录后重试，填写内容已保留。').waitFor();
  // Nothing else is bought meanwhile, though the other window was about to.
  await other.getByText('「充值¥50」的结果未确认').waitFor();
  expect(await other.getByRole('dialog').count()).toBe(0);
  await page.reload();

  await page.getByText('「充值¥50」的结果未确认').waitFor();
  expect(await option.isDisabled()).toBe(true);
  await checkScreen(page, 'billing-open');
  service.control.next(purchase, { lose: 'answer' });
  await page.getByRole('button', { name: '再次提交' }).click();
  await page.getByText('「充值¥50」已有结果').waitFor();
  expect(service.state.books.balances.get(`points ${linMu.id}`)).toBe(5_000n);
  expect(new Set(service.control.requests(purchase).map(({ body }) => body.requestId)).size).toBe(1);
  await expect.poll(() => option.isEnabled()).toBe(true);
  await other.getByText('当前可用 5,000 点').waitFor();
});

journey('a team pays together, and its members spend without buying', async ({ openProfile }) => {
  const page = await openProfile(linMu).openWindow('/billing?view=team');
  await page.getByRole('textbox', { name: '团队名称' }).fill('屿合设计');
  await checkScreen(page, 'billing-new-team');
  await page.getByRole('button', { name: '创建团队账户' }).click();
  await page.getByText('团队账户已创建。').waitFor();
  await page.getByRole('textbox', { name: '成员用户编号' }).fill(String(zhaoKe.id));
  await page.getByRole('button', { name: '添加或更新成员' }).click();
  await page.getByRole('row').filter({ hasText: '赵可' }).waitFor();
  await checkScreen(page, 'billing-team');

  const member = await openProfile(zhaoKe).openWindow(new URL(page.url()).search.replace(/^/, '/billing').replace('team', 'cards'));
  await member.getByText('团队成员无权购买或使用共享卡，请联系管理员。').waitFor();
  await checkScreen(member, 'billing-cards');
  await page.getByRole('row').filter({ hasText: '赵可' }).getByRole('button', { name: '移除成员' }).click();
  await page.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await page.getByText('成员已移除。').waitFor();

  // The account in the address is not the former member's any more: the page goes on with their own.
  await member.getByRole('button', { name: '刷新' }).click();
  await member.getByText('无权使用该消费账户').waitFor();
  await member.getByRole('combobox', { name: '消费账户' }).getByText('个人账户').waitFor({ state: 'attached' });
  await member.waitForURL((address) => !address.searchParams.has('accountId'));
});
