import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import type { LocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { zhaoKe } = demoUsers;

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true });

/** The service takes the next write there, though nobody here hears of that. */
const loseAnswer = ({ control }: LocalService, path: string) => control.next({ method: 'POST', path }, { lose: 'answer' });

journey(
  'a way to an outside platform is set up once and checked, though the first answer was lost',
  async ({ service, openProfile, allowError }) => {
    allowError(/ERR_EMPTY_RESPONSE/);
    const page = await openProfile(zhaoKe).openWindow('/agents/connections');
    await page.getByRole('link', { name: '添加第三方连接' }).click();
    await field(page, '连接名称').fill('门店活动工作台');
    await page.getByLabel('扣子访问凭证').fill('pat-secret');
    await checkScreen(page, 'connection-new');
    await page.reload();
    await expect.poll(() => field(page, '连接名称').inputValue()).toBe('门店活动工作台');
    // A secret is not kept.
    const credential = page.getByLabel('扣子访问凭证');
    expect(await credential.inputValue()).toBe('');
    await credential.fill('pat-secret');
    loseAnswer(service, 'aiagent/connections');
    await credential.press('Enter');
    await page.getByRole('alert').waitFor();
    // Whoever works by keyboard is still where they were.
    await expect.poll(() => credential.evaluate((input) => input === document.activeElement)).toBe(true);
    await credential.press('Enter');
    await button(page, '验证连接').click();
    await page.getByText('连接已验证').waitFor();
    await checkScreen(page, 'connections');
  },
);

journey('an agent of an outside platform is registered, bound and tried', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  const ask = await signIn(service, zhaoKe);
  await ask('POST aiagent/connections', { provider: 'coze', name: '工作台', baseUrl: 'https://api.coze.cn', credential: 'pat-secret' });
  const page = await openProfile(zhaoKe).openWindow('/agents/cloud-register?provider=coze');
  await field(page, '智能体名称').fill('门店活动策划助手');
  await field(page, '唯一代号').fill('store-event-helper');
  await checkScreen(page, 'cloud-register');
  // Only the answer is lost: the registry shows the agent.
  loseAnswer(service, 'integration/agents');
  await button(page, '保存并绑定服务').click();

  await page.getByRole('combobox', { name: '第三方连接' }).selectOption({ label: '工作台 · 已配置' });
  await field(page, '外部资源编号').fill('7480021');
  await field(page, '显示名称').fill('活动主题');
  await field(page, '外部字段名').fill('topic');
  await button(page, '添加字段').click();
  await field(page, '显示名称').last().fill('预算（元）');
  await field(page, '外部字段名').last().fill('topic');
  await page.getByRole('combobox', { name: '类型', exact: true }).last().selectOption('number');
  await button(page, '保存并试运行').click();
  await page.getByText('外部字段名不能重复').waitFor();
  await checkScreen(page, 'external-binding');
  await field(page, '外部字段名').last().fill('budget');
  await button(page, '保存并试运行').click();

  await field(page, '活动主题').fill('开业三天');
  await page.getByRole('spinbutton', { name: '预算（元）' }).fill('3000');
  await page.reload();
  await page.getByRole('checkbox', { name: /我有权提供这些资料/ }).check();
  await button(page, '执行一次测试').click();
  await page.getByText('成功', { exact: true }).waitFor();
  await checkScreen(page, 'external-test');
  await page.getByRole('link', { name: '填写上架资料' }).click();
  await expect.poll(() => field(page, '服务名称').inputValue()).toBe('门店活动策划助手');
  await page.getByRole('link', { name: '配置扣子／WorkBuddy 分发范围' }).click();
  await page.getByRole('checkbox', { name: 'WorkBuddy' }).check();
  await checkScreen(page, 'external-distribution');
});

journey('an outside assistant prepares an order, which its user places', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  const page = await openProfile(zhaoKe).openWindow('/agents/integrations/new');
  await page.getByRole('combobox', { name: '外部助手' }).selectOption('workbuddy');
  await page.getByRole('checkbox', { name: /我已了解权限范围/ }).check();
  await checkScreen(page, 'assistant-new');
  loseAnswer(service, 'integrations/installations');
  await button(page, '确认创建授权').click();
  await page.getByRole('alert').waitFor();
  await button(page, '确认创建授权').click();
  await page.getByText('凭证已生成，仅在此展示一次').waitFor();
  await checkScreen(page, 'assistant-credential');
  await page.getByRole('link', { name: '完成并管理授权' }).click();
  await page.getByText('尚无服务端调用记录').waitFor();
  loseAnswer(service, 'rotate');
  await button(page, '更换凭证').click();
  await button(page, '确认').click();
  await page.getByText('；旧凭证可能已失效，请再次更换凭证。').waitFor();

  const installationId = BigInt(page.url().split('/').at(-1) ?? '');
  const listing = service.state.listings.listings.at(-1);
  service.control.assistants.prepareIntent(installationId, listing?.id ?? 0n, '为新品写三篇文案', {
    product: '藤编收纳篮',
  });
  await page.reload();
  await page.getByRole('link', { name: '委托 1' }).waitFor();
  await checkScreen(page, 'assistant');
  await page.getByRole('link', { name: '服务订单' }).click();
  await page.getByRole('link', { name: /^为新品写三篇文案/ }).waitFor();
  await checkScreen(page, 'assistant-prepared');
  await page.getByRole('link', { name: /^为新品写三篇文案/ }).click();
  await page.getByRole('checkbox', { name: /我确认账号和需求正确/ }).check();
  await checkScreen(page, 'assistant-intent');
  const intent = page.url();
  await page.goto('/agents/integrations');
  await page.getByRole('link', { name: /^WorkBuddy/ }).waitFor();
  await checkScreen(page, 'assistants');
  await page.goto(intent);
  await page.getByRole('checkbox', { name: /我确认账号和需求正确/ }).check();
  await page.getByRole('button', { name: '确认委托并等待报价' }).click();
  await page.waitForURL('**/agents/orders/*');
  await page.getByText('商品名称：藤编收纳篮').waitFor();
  expect(service.state.serviceOrders.orders.at(-1)).toMatchObject({
    buyerId: zhaoKe.id,
    requirement: '为新品写三篇文案',
    status: 'requested',
  });
});
