import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, chenYu, zhouYining } = demoUsers;

journey('a service is ordered, quoted, confirmed and paid', async ({ service, openProfile }) => {
  const listing = service.state.listings.listings.find(({ agent }) => agent.ownerUserId === zhouYining.id);
  service.control.identity.bindWechat(linMu.id);
  const buyer = await openProfile(linMu).openWindow(`/agents/services/${listing?.id}`);
  await buyer.getByText('服务规则').waitFor();
  await checkScreen(buyer, 'service-listing');
  const takeUp = buyer.getByRole('link', { name: '提交服务需求' });
  await buyer.setViewportSize({ width: 640, height: 400 });
  expect((await takeUp.boundingBox())?.y).toBeLessThan(350);
  await takeUp.click();
  await buyer
    .getByRole('textbox', { name: '工作需求' })
    .fill('整理六段用户访谈，每段约 40 分钟。\n希望收到带时间点的纪要，并列出结论与待办。');
  await checkScreen(buyer, 'service-order-create');
  await buyer.getByRole('button', { name: '提交需求' }).click();
  await buyer.getByText('我购买的').waitFor();
  await checkScreen(buyer, 'service-order-requested');

  const path = new URL(buyer.url()).pathname;
  const seller = await openProfile(zhouYining).openWindow(path);
  await seller.getByRole('textbox', { name: '报价金额（元）' }).fill('500');
  await seller.getByRole('textbox', { name: '验收要求' }).fill('每段都有时间点；人名和数字与录音一致。');
  await checkScreen(seller, 'service-order-quote');
  await seller.getByRole('button', { name: '提交报价' }).click();
  await seller.getByText('最新报价 · 第 1 版 · ¥500').waitFor();

  await buyer.getByRole('button', { name: '刷新订单状态' }).click();
  await buyer.getByRole('button', { name: '确认报价' }).waitFor();
  await checkScreen(buyer, 'service-order-quoted');
  await buyer.getByRole('button', { name: '确认报价' }).click();
  await buyer.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await buyer.getByRole('button', { name: '微信扫码付款' }).click();
  await buyer.getByRole('img', { name: '微信支付二维码' }).waitFor();
  await checkScreen(buyer, 'service-order-payment');
  const order = service.state.serviceOrders.orders.at(-1);
  service.control.serviceOrders.pay(order?.id ?? 0n);
  await buyer.getByText('履约中').waitFor();
  expect(order).toMatchObject({ status: 'paid', buyerId: linMu.id, sellerId: zhouYining.id });
  await checkScreen(buyer, 'service-order-paid');
});

journey(
  'a seller who has no time says why, though the first answer is lost, and the buyer reads it',
  async ({ service, openProfile, allowError }) => {
    allowError(/ERR_EMPTY_RESPONSE/);
    const order = service.state.serviceOrders.orders.find(({ buyerId, status }) => buyerId === chenYu.id && status === 'requested');
    const seller = await openProfile(zhouYining).openWindow(`/agents/orders/${order?.id}`);
    service.control.next({ method: 'POST', path: '/decline' }, { lose: 'answer' });
    await seller.getByRole('button', { name: '婉拒这张委托' }).click();
    await seller.getByRole('dialog').getByRole('textbox').fill('本周排期已满');
    await seller.getByRole('dialog').getByRole('button', { name: '确认' }).click();
    await seller.getByText('卖家已婉拒').waitFor();

    const buyer = await openProfile(chenYu).openWindow(`/agents/orders/${order?.id}`);
    await buyer.getByText('卖家已婉拒').waitFor();
    await buyer.getByText('说明：本周排期已满').waitFor();
    await checkScreen(buyer, 'service-order-closed');
    expect(service.control.requests({ method: 'POST', path: '/decline' })).toHaveLength(1);
  },
);
