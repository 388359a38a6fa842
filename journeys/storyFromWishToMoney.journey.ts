/*
 * Follows one task from a sentence typed by its publisher to money withdrawn by the person who did
 * it. Two windows act as publisher and provider, and service.control plays the reviewers, the
 * payment channel and the transfer to WeChat. The title ties the steps together: it finds the task
 * in the service's state, in the lists and in the notices. The provider's figures are read before
 * the work, after the settlement and after the withdrawal, which has to bring the balance back to
 * where it began.
 */
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { journey } from './harness/journey.ts';
import { comeBackTo, confirm, figuresOf, followNotice, openOwnPages, openTaskGroup, press } from './harness/people.ts';

const { linMu, chenYu } = demoUsers;
const title = '为六月的读书会设计三张海报';
/**
 * The wish carries the title word for word, because the task is later looked up by exactly that
 * title. Its budget of ¥1,000 is what the later ¥950 comes from, with 5 % kept back.
 */
const wish = `${title}，预算 1000 元，一周内完成，中等强度，验收标准：三张海报都能直接印刷`;

journey('a wish becomes a task, the task is done, and what it earned is money in hand', async ({ service, openProfile }) => {
  const { reviews, payments, wallet } = service.control;
  const publisher = await openProfile(linMu).openWindow();
  const provider = await openProfile(chenYu).openWindow();
  const before = await figuresOf(provider);

  // She says what she needs, and sends it to its review.
  await press(publisher, '任务市场');
  await press(publisher, '发布任务');
  await publisher.getByRole('textbox', { name: '描述任务或补充需求' }).fill(wish);
  await press(publisher, '发送');
  await publisher.getByRole('button', { name: '精控通道' }).click();
  await press(publisher, '确认这份方案');
  await press(publisher, '整单交付');
  await press(publisher, '确认提交审核');
  await publisher.getByRole('heading', { name: '任务已提交审核' }).waitFor();

  // The heading above confirms the submission, so the task should be in the state by now. Throwing
  // here names the problem at once, where a made-up id would fail later and less clearly.
  const task = service.state.tasks.tasks.find((known) => known.title === title);
  if (!task) throw new Error('There is no such task.');
  reviews.approve('task', task.id);
  // The publisher's page is not reloaded after the approval, so this also checks that an open page
  // learns of it by itself.
  await publisher.getByRole('heading', { name: '审核已通过，待托管' }).waitFor();
  await openOwnPages(publisher, '我的任务');
  await publisher.getByRole('article').filter({ hasText: title }).getByText('待托管').waitFor();

  await followNotice(publisher, `「${title}」已通过平台审核，托管报酬后即可上架接单。`, '查看任务');
  await publisher.getByRole('heading', { name: '托管报酬，上架接单' }).waitFor();
  await press(publisher, '创建托管订单');
  await press(publisher, '确认');
  await publisher.getByRole('img', { name: '微信支付二维码' }).waitFor();
  // The order comes into being with the steps just above, so its id is read here and not at the
  // lookup. That works as long as `task` is the service's own record.
  payments.pay(task.orderId ?? 0n);
  await publisher.getByText('资金门禁已满足').waitFor();

  // He finds it among the newest, and takes it.
  await press(provider, '任务市场');
  await provider.getByRole('article').filter({ hasText: title }).getByRole('button', { name: '接任务' }).click();
  await press(provider, '领取整单');
  await press(provider, '确认领取');
  await provider.getByRole('link', { name: '提交整单交付' }).waitFor();
  await openTaskGroup(provider, '陈屿领取了整单');
  await followNotice(publisher, '陈屿领取了整单', '查看任务');
  await openTaskGroup(publisher, '陈屿领取了整单');

  // He delivers, she accepts. What he has to hand in sooner stands before it.
  await openOwnPages(provider, '我承接的');
  await provider.getByPlaceholder('搜索我承接的任务或节点，回车查询').fill(title);
  await provider.keyboard.press('Enter');
  await provider.getByRole('article').filter({ hasText: title }).getByRole('button', { name: '去交付' }).click();
  await provider.getByRole('textbox', { name: '整单交付说明' }).fill('三张海报的印刷文件都在共享文件夹里，出血 3 毫米。');
  await press(provider, '提交整单交付');
  await confirm(provider);
  await provider.getByText('正式整单交付版本已回读确认；验收结果以当前服务端记录为准。').waitFor();
  // The publisher still has the task's group open from before, so the delivery has to show up in
  // its log without her going anywhere.
  await publisher.getByRole('log').getByText('陈屿提交了整单的交付 V1').waitFor();
  await followNotice(publisher, '陈屿提交了整单的交付 V1', '查看任务');
  await publisher.getByRole('link', { name: '核对整单交付并验收' }).click();
  await press(publisher, '验收并结算');
  await confirm(publisher);
  await publisher.getByText('整单验收与结算记录已回读确认；实际到账以渠道记录为准。').waitFor();

  await comeBackTo(provider);
  await provider.getByText('整单已验收通过').waitFor();
  await followNotice(provider, '林沐验收通过了整单的交付，款项已结算', '查看任务');
  await provider.getByRole('link', { name: '进入双方评价与归档' }).waitFor();
  const after = await figuresOf(provider);
  expect(after).toEqual({ orders: before.orders + 1, balance: before.balance + 950 });
  await provider.getByText(title).waitFor();

  // What he has earned goes to his WeChat.
  await provider.getByRole('link', { name: '钱包' }).click();
  await provider.getByRole('region', { name: '最近流水' }).getByText('+¥950').waitFor();
  await press(provider, '申请提现');
  // The whole of what was earned is withdrawn, so the final balance must equal the one from before
  // the task.
  await provider.getByLabel('提现金额').fill('950');
  await press(provider, '确认并预占资金');
  // The dots around the amount single out the withdrawal: the income entry reads +¥950 and does
  // not match.
  const row = provider.getByRole('listitem').filter({ hasText: '· ¥950 ·' });
  await row.getByText('等待初审').waitFor();
  const { id } = service.state.wallet.withdrawals.at(-1) ?? { id: 0n };
  // Two passes are needed, one for each review. The first moves the withdrawal to 等待异人复审, the
  // second to 待确认收款, and the transfer can end after that.
  for (const standing of ['等待异人复审', '待确认收款']) {
    wallet.pass(id);
    await comeBackTo(provider);
    await row.getByText(standing).waitFor();
  }
  wallet.transferEnds(id, 'received');
  await row.getByRole('button', { name: '刷新到账状态' }).click();
  await provider.getByText('提现 ¥950 已到账微信零钱').waitFor();
  // The order stays counted while the money leaves. From ¥200, say, the balance went to ¥1,150 and
  // is now ¥200 again.
  expect(await figuresOf(provider)).toEqual({ orders: after.orders, balance: before.balance });
});
