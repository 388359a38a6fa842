import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { zhaoKe } = demoUsers;

const newestOf = <Thing>(things: readonly Thing[]) => found(things.at(-1));
function found<Thing>(thing: Thing | undefined): Thing {
  if (!thing) throw new Error('The demo has no such thing.');
  return thing;
}
const cardOf = (page: Page, name: string) => page.getByRole('article').filter({ has: page.getByRole('heading', { name, exact: true }) });

journey('an agent is registered, with the assistant at hand', async ({ service, openProfile }) => {
  const page = await openProfile(zhaoKe).openWindow('/agents/register');
  await page.getByText('AI 辅助填写').click();
  await page.getByRole('textbox', { name: '用途和交付内容' }).fill('整理发票，按月汇总成表格并标出缺票');
  await page.getByRole('button', { name: '生成填写建议' }).click();
  await page.getByText('名称 · 整理发票').waitFor();
  await checkScreen(page, 'agent-register');
  await page.getByRole('button', { name: '采用到表单' }).click();
  await page.getByRole('textbox', { name: '唯一代号' }).fill('xiao-zhushou');
  await page.getByRole('button', { name: '保存智能体' }).click();
  await page.getByText('该代号已使用，请换一个').waitFor();
  await page.getByRole('textbox', { name: '唯一代号' }).fill('fapiao-zhengli');
  await page.getByRole('button', { name: '保存智能体' }).click();
  await page.getByRole('tab', { name: '自有智能体', selected: true }).waitFor();
  await cardOf(page, '整理发票').getByText('fapiao-zhengli').waitFor();
  expect(newestOf(service.state.agents.agentsOf(zhaoKe.id))).toMatchObject({
    agentCode: 'fapiao-zhengli',
    displayName: '整理发票',
    revision: 0,
  });
});

journey('the work of an agent is offered in the market once the platform has reviewed it', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  const agent = found(service.state.agents.agentsOf(zhaoKe.id)[0]);
  const page = await openProfile(zhaoKe).openWindow(`/agents/listing?agentId=${agent.id}`);
  await page.getByRole('textbox', { name: '服务名称' }).fill('发票整理成月度台账');
  await page.getByRole('textbox', { name: '参考起价' }).fill('80');
  await page.getByRole('checkbox', { name: '文本' }).check();
  await page.getByRole('textbox', { name: '任务类型' }).fill('表格整理');
  await page.getByRole('textbox', { name: '服务标签' }).fill('发票，台账、发票');
  await page
    .getByRole('textbox', { name: '服务说明' })
    .fill('把当月发票整理成一张台账，逐张核对金额、税率与开票方，缺票和重复报销单独列出，由我复核后交付。');
  await page.getByRole('button', { name: '提交上架审核' }).click();
  await page.getByText('请填写3–10个不同标签').waitFor();
  await checkScreen(page, 'agent-listing');
  await page.getByRole('textbox', { name: '服务标签' }).fill('发票，台账、财务');
  // The service has taken it, though nobody here hears of that.
  service.control.next({ method: 'POST', path: 'aiagent/listing/create' }, { lose: 'answer' });
  await page.getByRole('button', { name: '提交上架审核' }).click();
  await page.getByText('服务已提交上架审核，通过后可在智能体卡片上直接上架到市场。').waitFor();
  const listing = newestOf(service.state.listings.listings);
  expect(listing).toMatchObject({ agent, tags: ['发票', '台账', '财务'], price: 8_000n, state: 'reviewing' });
  await page.goto(`/agents/listing?agentId=${agent.id}`);
  await page.getByText('审核中 · 现在不能修改上架资料').waitFor();
  await checkScreen(page, 'agent-listing-closed');

  service.control.reviews.reject('agent', listing.id, '请写明每月最多多少张');
  await page.getByRole('button', { name: '返回我的智能体' }).click();
  await cardOf(page, agent.displayName).getByText('审核意见：请写明每月最多多少张').waitFor();
  await cardOf(page, agent.displayName).getByRole('button', { name: '修改并送审' }).click();
  // All but what has to be mended stands there as it was sent.
  await page.getByRole('textbox', { name: '服务名称' }).fill('每月 200 张以内的发票台账');
  await page.getByRole('button', { name: '提交上架审核' }).click();
  await page.getByText('服务已提交上架审核，通过后可在智能体卡片上直接上架到市场。').waitFor();
  const mended = newestOf(service.state.listings.listings);
  expect(mended).toMatchObject({ title: '每月 200 张以内的发票台账', tags: ['发票', '台账', '财务'], price: 8_000n });

  service.control.reviews.approve('agent', mended.id);
  await page.getByRole('button', { name: '刷新' }).click();
  await cardOf(page, agent.displayName)
    .getByRole('button', { name: /^上架：/ })
    .click();
  await page.getByText('已上架到智能体市场。').waitFor();
  expect(mended.state).toBe('listed');
});

journey('a registration that nobody has heard of is told after a reload, and made once', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  const agents = () => service.state.agents.agentsOf(zhaoKe.id).map(({ agentCode }) => agentCode);
  const before = agents();
  const page = await openProfile(zhaoKe).openWindow('/agents/register');
  const code = page.getByRole('textbox', { name: '唯一代号' });
  await page.getByRole('textbox', { name: '名称', exact: true }).fill('账单助手');
  await code.fill('zhangdan');
  await page.getByRole('textbox', { name: 'Codex 模型' }).fill('gpt-5-codex');
  service.control.next({ method: 'POST', path: 'aiagent/agent/create' }, { lose: 'request' });
  await page.getByRole('button', { name: '保存智能体' }).click();
  const open = page.getByRole('region', { name: '上次保存尚未确认完成，本机输入已保留；不会重复提交。' });
  await open.getByText('记录里还没有这次提交，结果仍未确认。').waitFor();
  await checkScreen(page, 'agent-register-open');
  await page.reload();
  await open.getByText('记录里还没有这次提交，结果仍未确认。').waitFor();
  expect(await code.inputValue()).toBe('zhangdan');
  expect(await page.getByRole('button', { name: '保存智能体' }).isDisabled()).toBe(true);

  service.control.next({ method: 'POST', path: 'aiagent/agent/create' }, { lose: 'answer' });
  await open.getByRole('button', { name: '按原内容继续提交' }).click();
  await page.getByText('智能体已登记，详情读取已确认。').waitFor();
  expect(agents()).toEqual([...before, 'zhangdan']);
});

journey('an agent that is changed in two windows keeps what its owner has changed in each', async ({ service, openProfile }) => {
  const agent = found(service.state.agents.agentsOf(zhaoKe.id)[0]);
  const { openWindow } = openProfile(zhaoKe);
  const page = await openWindow(`/agents/configure?agentId=${agent.id}`);
  const name = page.getByRole('textbox', { name: '名称', exact: true });
  await expect.poll(() => name.inputValue()).toBe(agent.displayName);
  const other = await openWindow(`/agents/configure?agentId=${agent.id}`);
  await name.fill('月报助手');
  await other.getByRole('textbox', { name: 'Codex 模型' }).fill('gpt-6-codex');
  await other.getByRole('button', { name: '保存配置' }).click();
  await other.getByText('配置已保存，详情读取已确认。').waitFor();

  await page.getByRole('button', { name: '保存配置' }).click();
  await page.getByText('；本机输入已保留。').waitFor();
  await checkScreen(page, 'agent-conflict');
  await page.reload();
  await page.getByText('本机修改：名称').waitFor();
  await page.getByRole('button', { name: '保留本机修改继续' }).click();
  await page.getByText('已保留本机修改，下次保存将使用刚读取的配置版本。').waitFor();
  await page.getByRole('button', { name: '保存配置' }).click();
  await cardOf(page, '月报助手').waitFor();
  expect(agent).toMatchObject({ displayName: '月报助手', codexModel: 'gpt-6-codex' });
});

journey('whoever leaves while an agent is saved, and comes back, finds it saved', async ({ service, openProfile }) => {
  const agent = found(service.state.agents.agentsOf(zhaoKe.id)[0]);
  const page = await openProfile(zhaoKe).openWindow(`/agents/configure?agentId=${agent.id}`);
  const name = page.getByRole('textbox', { name: '名称', exact: true });
  await expect.poll(() => name.inputValue()).toBe(agent.displayName);
  await name.fill('月报助手');
  const saving = service.control.next({ method: 'PUT', path: /aiagent\/agent\/\d+$/ }, { hold: 'request' });
  await name.press('Enter');
  await saving.struck;
  await page.getByRole('link', { name: '我的智能体' }).click();
  await cardOf(page, agent.displayName).waitFor();
  await page.goBack();
  await page.getByText('正在读取智能体配置…').waitFor();
  saving.release();
  await expect.poll(() => name.isEnabled()).toBe(true);
  expect(await name.inputValue()).toBe('月报助手');
  expect(await page.getByText('上次修改后没有保存').count()).toBe(0);
  expect(agent.displayName).toBe('月报助手');
});
