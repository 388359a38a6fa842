import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import type { LocalService } from '#local-service/server.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';
import { comeBackTo } from './harness/people.ts';

/** A reviewed task of one of the accounts whose reward is still to be paid, and its publisher. */
function unpaidTask({ state }: LocalService) {
  for (const publisher of Object.values(demoUsers)) {
    const task = state.tasks.tasks.find(
      ({ stage, claimStrategy, publisherId }) => stage === 'pending_escrow' && claimStrategy === 'by_node' && publisherId === publisher.id,
    );
    if (task) return { task, publisher };
  }
  throw new Error('The demo has no such task.');
}

journey('a reward is paid by QR code, once, though the answer to its order was lost', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  const { task, publisher } = unpaidTask(service);
  const page = await openProfile(publisher).openWindow(`/tasks/${task.id}`);
  await page.getByRole('button', { name: '创建托管订单' }).click();
  await checkScreen(page, 'escrow-question');
  service.control.next({ method: 'POST', path: '/escrow/create' }, { lose: 'answer' });
  await page.getByRole('button', { name: '确认', exact: true }).click();

  // One press leads to the code.
  await page.getByRole('img', { name: '微信支付二维码' }).waitFor();
  await checkScreen(page, 'escrow-code');
  await page.getByRole('button', { name: '关闭' }).click();
  await checkScreen(page, 'escrow');
  await page.getByRole('button', { name: '打开微信扫码付款' }).click();
  await page.getByRole('img', { name: '微信支付二维码' }).waitFor();

  const [order] = [...service.state.payments.orders.values()].filter(({ about }) => about.id === task.id);
  if (!order) throw new Error('There is no order.');
  service.control.payments.pay(order.id);
  await page.getByText('资金门禁已满足').waitFor();
  expect(service.control.requests({ method: 'POST', path: '/escrow/create' })).toHaveLength(1);
  await checkScreen(page, 'escrow-paid');
});

journey('what a task lacks is filled in before its reward is paid, offline too', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_INTERNET_DISCONNECTED/);
  const { task, publisher } = unpaidTask(service);
  const [node] = task.pieces;
  Object.assign(node ?? {}, { title: '节点 1', amount: 0 });
  const page = await openProfile(publisher).openWindow(`/tasks/${task.id}`);
  await page.getByText('节点 1 缺少金额').waitFor();
  await page.getByRole('button', { name: '补齐金额' }).click();
  await page.getByRole('button', { name: '保存并检查' }).click();
  await page.getByText('请填写节点 1 的名称').waitFor();
  await checkScreen(page, 'escrow-fill');
  await page.getByLabel('节点名称').fill('选题');
  await page.getByLabel('金额（元）').first().fill('1250.5');
  await page.context().setOffline(true);
  await page.getByRole('button', { name: '保存并检查' }).click();
  await page.getByText('上次保存尚未确认完成，本机输入已保留').waitFor();
  await page.context().setOffline(false);
  await page.getByRole('button', { name: '保存并检查' }).click();
  await page.getByRole('button', { name: '创建托管订单' }).waitFor();
  expect(node).toMatchObject({ title: '选题', amount: 1250.5 });
  // The plan below has the name at once.
  await page.getByRole('listitem').filter({ hasText: '选题' }).waitFor();
});

journey(
  'a node that came later has an order of its own, and its payment is seen though the code is closed at once',
  async ({ service, openProfile }) => {
    const { task, publisher } = unpaidTask(service);
    const { payments, tasks } = service.control;
    const newestOrder = () => [...service.state.payments.orders.values()].filter(({ about }) => about.id === task.id).at(-1)?.id ?? 0n;
    const page = await openProfile(publisher).openWindow(`/tasks/${task.id}`);
    await page.getByRole('button', { name: '创建托管订单' }).click();
    await page.getByRole('button', { name: '确认', exact: true }).click();
    await page.getByRole('img', { name: '微信支付二维码' }).waitFor();
    payments.pay(newestOrder());
    await page.getByText('资金门禁已满足').waitFor();

    tasks.extend(task.id, { title: '补充校对', output: '校对记录', days: 2, amount: 300, worker: 'human' });
    await comeBackTo(page);
    await page.getByRole('button', { name: '创建补款单' }).click();
    await page.getByRole('button', { name: '确认', exact: true }).click();
    await page.getByText('新增「补充校对」').waitFor();
    await page.getByRole('img', { name: '微信支付二维码' }).waitFor();
    payments.pay(newestOrder());
    await page.keyboard.press('Escape');
    await page.getByText('服务端已确认本单托管。').waitFor();
    await page.getByRole('tab', { name: '节点拆分情况' }).click();
    await page.getByRole('heading', { name: '补充校对' }).waitFor();
  },
);

journey('whoever cancels a task before it is paid for is told that it is done', async ({ service, openProfile }) => {
  const { task, publisher } = unpaidTask(service);
  const page = await openProfile(publisher).openWindow(`/tasks/${task.id}`);
  await page.getByRole('button', { name: '取消任务' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: '取消任务' }).click();
  await page.getByText('任务已取消', { exact: true }).waitFor();
  expect(task.stage).toBe('cancelled');
});
