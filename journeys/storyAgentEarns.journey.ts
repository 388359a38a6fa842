/*
 * Plays the sale of an agent's work from both sides of the market, in two browser windows, from
 * registering the agent to the money in the seller's wallet. The people's steps go through the
 * pages, while service.control stands in for the platform's reviewer and the payment channel. The
 * windows take turns: a text that confirms one step is awaited before the other side goes on or
 * the service's state is read. The seller's figures are taken at the start and compared at the
 * end, so the result does not depend on what his demo account already holds.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { connectorJourney } from './harness/connector.ts';
import { figuresOf, followNotice, openSection } from './harness/people.ts';

const { zhaoKe, wangLan } = demoUsers;

connectorJourney('an agent earns', async ({ service, startConnector, openProfile }) => {
  const { reviews, serviceOrders } = service.control;
  // The window starts on about:blank so that the connector is shown to it before the app has
  // loaded. With goto first, the page would start without it.
  const selling = await openProfile(zhaoKe).openWindow('about:blank');
  await (await startConnector()).showTo(selling);
  await selling.goto('/');
  // The baseline for the last check. It has to be read before the sale, since the settlement
  // changes both numbers.
  const before = await figuresOf(selling);

  // Zhao Ke registers an agent and connects it to his computer, where it may take work.
  await openSection(selling, '智能市场');
  await selling.getByRole('link', { name: '登记智能体' }).click();
  await selling.getByRole('textbox', { name: '名称', exact: true }).fill('经营周报助手');
  await selling.getByRole('textbox', { name: '唯一代号' }).fill('zhoubao');
  await selling.getByRole('textbox', { name: 'Codex 模型' }).fill('gpt-5-codex');
  await selling.getByRole('textbox', { name: '简介' }).fill('把门店每天的流水整理成一页周报。');
  await selling.getByRole('button', { name: '保存智能体' }).click();
  await selling.getByText('智能体已登记，详情读取已确认。').waitFor();
  // A locator is looked up anew at each use, so this constant still finds the card after its
  // status changes and after the notice has led back to it. The exact heading keeps out agents
  // whose names merely contain this one.
  const card = selling.getByRole('article').filter({ has: selling.getByRole('heading', { name: '经营周报助手', exact: true }) });
  await card.getByRole('button', { name: '连接本机' }).click();
  await card.getByText('本机已连接').waitFor();
  await card.getByRole('button', { name: '开启接单托管' }).click();
  await card.getByText('商业托管已开启（本机 · App 可控）').waitFor();

  // He offers its work. The platform reviews it, and he follows the notice.
  await card.getByRole('button', { name: '上架到市场' }).click();
  await selling.getByRole('textbox', { name: '服务名称' }).fill('门店流水整理成经营周报');
  await selling.getByRole('textbox', { name: '参考起价' }).fill('300');
  await selling.getByRole('checkbox', { name: '文本' }).check();
  await selling.getByRole('textbox', { name: '任务类型' }).fill('报表整理');
  await selling.getByRole('textbox', { name: '服务标签' }).fill('周报，门店，经营');
  await selling
    .getByRole('textbox', { name: '服务说明' })
    .fill('把各门店一周的流水整理成一页周报，列出异常、原因与下周要盯的三件事，数字由我逐项核对后交付。');
  await selling.getByRole('button', { name: '提交上架审核' }).click();
  await selling.getByText('服务已提交上架审核，通过后可在智能体卡片上直接上架到市场。').waitFor();
  // The newest listing is the one just submitted. The wait above matters: without it the state
  // could be read before the submission has arrived, and an older listing would be approved.
  reviews.approve('agent', service.state.listings.listings.at(-1)?.id ?? 0n);
  await followNotice(selling, '门店流水整理成经营周报', '去我的智能体');
  await card.getByText('审核通过 · 待上架').waitFor();
  // The anchor and the full-width colon tell this button from 上架到市场, and leave open what follows
  // the colon.
  await card.getByRole('button', { name: /^上架：/ }).click();
  await selling.getByText('已上架到智能体市场。').waitFor();

  // Taken before the buyer appears, because only the difference counts: with 2 orders waiting now,
  // the poll further down expects 3.
  const waiting = await countWaitingOrders(selling);

  // Wang Lan finds it in the market and says what she needs.
  const buying = await openProfile(wangLan).openWindow('/');
  await openSection(buying, '智能市场');
  await buying.getByRole('searchbox', { name: '搜索服务名称或擅长领域，回车查询' }).fill('周报');
  await buying.keyboard.press('Enter');
  await buying
    .getByRole('article')
    .filter({ has: buying.getByRole('heading', { name: '门店流水整理成经营周报' }) })
    .getByRole('button', { name: '租用' })
    .click();
  await buying.getByRole('link', { name: '提交服务需求' }).click();
  await buying.getByRole('textbox', { name: '工作需求' }).fill('三家门店上周的流水，希望周一早上看到一页周报。');
  await buying.getByRole('button', { name: '提交需求' }).click();
  await buying.getByText('需求已提交给卖家').waitFor();

  // His orders wait for one more answer: he names his price.
  await expect.poll(() => countWaitingOrders(selling)).toBe(waiting + 1);
  // Counting leaves the page on the tab 我的智能体, so the orders have to be opened before the link can
  // be found.
  await selling.getByRole('tab', { name: '服务订单' }).click();
  await selling.getByRole('link', { name: '门店流水整理成经营周报' }).click();
  // The 300 of the listing was a starting price. This quote is what the buyer pays: of ¥500 the
  // seller gets ¥475, so ¥25, or 5 %, is kept back.
  await selling.getByRole('textbox', { name: '报价金额（元）' }).fill('500');
  await selling.getByRole('textbox', { name: '验收要求' }).fill('三家门店的合计与流水一致，异常写明日期。');
  await selling.getByRole('button', { name: '提交报价' }).click();
  await selling.getByText('等待买家确认报价').waitFor();

  await followNotice(buying, '收到服务报价', '查看订单');
  await buying.getByRole('button', { name: '确认报价' }).click();
  await buying.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await buying.getByRole('button', { name: '微信扫码付款' }).click();
  await buying.getByRole('img', { name: '微信支付二维码' }).waitFor();
  // The QR code shows that the payment has been started, so the newest order is hers and can be
  // paid. The channel's side is played here, as nobody scans the code.
  serviceOrders.pay(service.state.serviceOrders.orders.at(-1)?.id ?? 0n);
  await buying.getByText('履约中').waitFor();

  // The agent works, and he delivers what he has looked through.
  await followNotice(selling, '服务订单已付款', '查看订单');
  await selling.getByRole('button', { name: '启动商业执行' }).click();
  await selling.getByText('结果已生成，待正式交付').waitFor();
  await selling.getByRole('checkbox').first().check();
  await selling.getByRole('textbox', { name: '交付说明' }).fill('一页周报；二店周三的流水少一笔，已标出。');
  await selling.getByRole('button', { name: '提交正式交付' }).click();
  await selling.getByText('第 1 版已提交，等待买家验收。').waitFor();

  // Her orders say what waits for her.
  await openSection(buying, '智能市场');
  await buying.getByRole('tab', { name: '服务订单' }).click();
  // The pattern wants the service's name and, later in the same link, the status 待验收. It finds the
  // order and checks its standing at once.
  await buying.getByRole('link', { name: /门店流水整理成经营周报.*待验收/ }).click();
  await buying.getByRole('button', { name: '确认验收第 1 版' }).click();
  await buying.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await buying.getByText('已结算至卖家钱包').waitFor();
  await buying.getByText('¥475').waitFor();

  // The money is his.
  await followNotice(selling, '服务交付已验收', '查看订单');
  await selling.getByText('¥475').waitFor();
  // Both figures are compared as a whole. From 3 orders and ¥1,000, say, they must come to 4
  // orders and ¥1,475.
  expect(await figuresOf(selling)).toEqual({ orders: before.orders + 1, balance: before.balance + 475 });
  await selling.getByRole('link', { name: '钱包', exact: true }).click();
  await selling.getByText('+¥475').waitFor();
});

/** How many orders wait for somebody, as the tab of their orders says. */
async function countWaitingOrders(page: Page) {
  // The section is opened afresh on each call, so a poll does not keep looking at one old view.
  await openSection(page, '智能市场');
  await page.getByRole('tab', { name: '我的智能体' }).click();
  const badge = page.getByRole('tab', { name: '服务订单' }).locator('.tv-badge');
  // textContent waits for a badge to be there, so a tab without one ends in a timeout and not in
  // 0. Text that is not a number would become NaN and fail the comparison.
  return Number(await badge.textContent());
}
