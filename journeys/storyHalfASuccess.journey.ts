/*
 * Takes a booking of ¥100 through an outcome between success and failure: the work is delivered,
 * but the two sides settle on a partial refund. The provider's window publishes a card and the
 * requester's window books it; after that they alternate, often checking that a page left open
 * shows what the other side did. passReviews and service.control play the reviewers, the payment
 * channel and the reconciliation. The order id is kept from the payment on, since the refund needs
 * it again. At the end the provider's balance must have grown by her share less the fee.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import type { LocalService } from '#local-service/server.ts';
import { journey } from './harness/journey.ts';
import { countUnread, figuresOf, followNotice, openSection } from './harness/people.ts';

const { linMu, wangLan } = demoUsers;
const name = '小店写品牌口号';

/**
 * Confined to the main region and to exact labels, so that navigation and longer labels do not
 * match; first() settles it when a label appears twice there. Buttons in dialogs go through
 * `agree`.
 */
const press = (page: Page, label: string) => page.getByRole('main').getByRole('button', { name: label, exact: true }).first().click();
const agree = (page: Page, label = '确认') => page.getByRole('dialog').getByRole('button', { name: label, exact: true }).click();

/** The platform's reviewers pass the newest card and its package. */
function passReviews({ state, control }: LocalService) {
  // Searches from the end and by owner, so that the newest card of this provider is taken even if
  // somebody else's was added later.
  const card = state.capabilities.capabilities.findLast(({ owner }) => owner.id === wangLan.id);
  if (!card) throw new Error('Wang Lan has no card.');
  // The card and its package are reviewed separately, and both have to pass before the card can be
  // put up. This is also why two notices are expected afterwards.
  control.reviews.approve('capability', card.id);
  control.reviews.approve('package', card.pack.id);
}

/** What somebody's list says is to be done about the booking. */
async function waitForAction(page: Page, side: '我预约的' | '我收到的', action: string) {
  // Walks to the list from the section each time, so the caller may be on another page, but is
  // taken away from it. The action is matched exactly, because one label can be part of another.
  await openSection(page, '能力市场');
  await page.getByRole('tab', { name: '我的预约' }).click();
  await page.getByRole('button', { name: side }).click();
  await page.getByRole('listitem').filter({ hasText: name }).getByText(action, { exact: true }).waitFor();
}

journey('a booking that is half a success', async ({ service, openProfile }) => {
  // Wang Lan offers her work, has it reviewed, and puts it up.
  const provider = await openProfile(wangLan).openWindow('/');
  const before = await figuresOf(provider);
  await openSection(provider, '能力市场');
  await press(provider, '发布能力卡');
  await provider.getByRole('textbox', { name: '描述能力或补充约定' }).fill('帮小店写品牌口号，100 元，2 天交付，改 1 次');
  await press(provider, '发送');
  await press(provider, '采用这份方案');
  await press(provider, '确认送审');
  await agree(provider);
  await provider.getByText('已提交：可编辑对象分别进入人工审核，公开和交易门禁保持关闭。').waitFor();
  // Read after the submission is confirmed and before the reviews pass, so that the difference is
  // due to the reviews alone: 4 unread must become 6.
  const unread = await countUnread(provider);
  passReviews(service);
  await expect.poll(() => countUnread(provider)).toBe(unread + 2);
  await press(provider, '确认上架范围');
  await agree(provider);
  await provider.getByText('能力卡已手动上架能力市场；双审核凭证已回读。').waitFor();
  await openSection(provider, '能力市场');
  await provider.getByRole('button', { name: `查看能力详情：${name}` }).click();
  await provider.getByRole('link', { name: '管理我的能力卡' }).waitFor();

  // Lin Mu finds it in the market, books and pays.
  const requester = await openProfile(linMu).openWindow('/');
  await openSection(requester, '能力市场');
  await requester.getByPlaceholder('搜索能力名称或描述，回车查询').fill('口号');
  await requester.keyboard.press('Enter');
  await requester.getByRole('button', { name: `查看能力详情：${name}` }).click();
  await requester.getByRole('link', { name: '发起预约' }).click();
  // A year this far off keeps the booking in the future whenever the journey runs.
  await requester.getByLabel('期望服务时间').fill('2999-01-07T14:00');
  await press(requester, '创建预约单');
  await requester.getByRole('img', { name: '微信支付二维码' }).waitFor();
  // The QR code has been shown, so the newest appointment is this one. Its order id is used twice:
  // here for the payment and later for the refund.
  const order = service.state.appointments.appointments.at(-1)?.order.id ?? 0n;
  service.control.payments.pay(order);
  await requester.getByRole('heading', { name: '支付已到账' }).waitFor();
  // One booking reads differently on the two sides: the requester is told that the provider has to
  // confirm, and the provider is told to do so.
  await waitForAction(requester, '我预约的', '服务者确认预约');

  // Wang Lan takes it on, and the two have a group.
  await waitForAction(provider, '我收到的', '确认接单');
  await followNotice(provider, '新的预约待确认', '查看预约');
  await press(provider, '确认预约并履约');
  await provider.getByText('预约已确认，当前责任转为服务者履约交付。').waitFor();
  await provider.getByRole('link', { name: '进入预约群' }).waitFor();
  await followNotice(requester, '预约已确认', '查看预约');
  await requester.getByRole('link', { name: '进入预约群' }).click();
  await requester.getByRole('log').getByText('王岚确认了预约，可以在群里沟通').waitFor();

  // She delivers: Lin Mu reads of it in the group, and finds it where the bell leads her.
  await provider.getByRole('textbox', { name: '交付说明' }).fill('三条口号，各附一句用法。');
  await provider.getByRole('textbox', { name: '附件或验证地址（每行一个）' }).fill('https://files.example.com/slogans.pdf');
  await press(provider, '提交交付');
  await provider.getByText('首版交付已写入服务端，等待需求方验收。').waitFor();
  // The requester has stayed in the group, so the message must arrive there by itself. This has to
  // be checked before the next step leaves the group.
  await requester.getByRole('log').getByText('王岚提交了交付 V1').waitFor();
  await waitForAction(requester, '我预约的', '验收并结算');
  await followNotice(requester, '预约交付待验收', '查看预约');
  await requester.getByText('slogans.pdf', { exact: true }).waitFor();

  // It is less than was agreed on, so Lin Mu asks for a part of the money.
  await press(requester, '协商退款');
  // What is not returned goes to the provider's side: ¥100 less ¥30 leaves ¥70, before the fee.
  await requester.getByRole('textbox', { name: '退还需求方的金额（元）' }).fill('30');
  await requester.getByRole('textbox', { name: '协商理由' }).fill('说好五条，只有三条。');
  await agree(requester, '提交退款方案');
  await requester.getByText('协商退款提议已提交：退还需求方 ¥30、结算给服务者 ¥70。对方在答复期内同意后才会执行。').waitFor();

  // Wang Lan's page has it already. She agrees, and the channel pays.
  await press(provider, '同意退款方案');
  await provider.getByRole('dialog').getByRole('checkbox').check();
  await agree(provider, '同意并执行');
  await provider.getByText('协商方案已生效：退还需求方 ¥30、结算给服务者 ¥70。').waitFor();
  await requester.getByText('协商部分退款处理中').waitFor();
  // The refund first arrives at the channel, and reconciling then brings the appointment up to
  // date with it. The one call takes the order's id, the other the appointment's.
  service.control.payments.refundArrives(order);
  service.control.appointments.reconcile(service.state.appointments.appointments.at(-1)?.id ?? 0n);
  for (const page of [requester, provider]) await page.getByText('已部分退款', { exact: true }).first().waitFor();

  // ¥30 are back in WeChat, ¥66.50 in the wallet, and ¥3.50 are the fee.
  const settlement = provider.getByRole('main');
  // The fee is taken from the ¥70 that is settled, not from the ¥100 that was paid: 5 % of 70 is
  // 3.50, which leaves 66.50.
  for (const amount of ['¥66.50', '¥3.50']) await settlement.getByText(amount, { exact: true }).first().waitFor();
  await followNotice(requester, '退款已完成', '查看预约');
  await requester.getByRole('link', { name: '查看退款进度' }).first().click();
  await requester.getByRole('heading', { name: '退款完成' }).waitFor();
  await requester.getByText('¥30', { exact: true }).first().waitFor();
  await provider.getByRole('link', { name: '进入预约群' }).click();
  // The placeholder shows that the group can now be read but no longer written in.
  await provider.getByPlaceholder('当前会话为只读状态').waitFor();
  // The amounts are floating-point numbers here, and a sum with 66.5 may be off in its last
  // digits, so closeness is asked for and not equality.
  expect((await figuresOf(provider)).balance).toBeCloseTo(before.balance + 66.5);
  await provider.getByRole('link', { name: '钱包', exact: true }).click();
  // The pattern allows for a space after the currency sign, but its anchors want the sign, the
  // amount and nothing else.
  await provider
    .getByRole('listitem')
    .filter({ hasText: name })
    .getByText(/^\+¥ ?66\.50$/)
    .waitFor();
});
