/*
 * Follows somebody new from an invitation to their first withdrawal, and shows what a fresh
 * account must do on the way: register, make a contact, prove an identity and bind WeChat. Three
 * windows are open side by side: the inviter, the newcomer and the publisher of the task. The task
 * is chosen at the start by freeTask and gives the titles to look for; once it is claimed, it also
 * gives the newcomer's user id. The inviter's window waits through most of the story, because her
 * reward depends on the newcomer's first task being settled.
 */
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import type { LocalService } from '#local-service/server.ts';
import { journey } from './harness/journey.ts';
import { countUnread, figuresOf, followNotice, openSection } from './harness/people.ts';

const { linMu, wangLan } = demoUsers;
/**
 * No name is entered at registration, so the account gets one from the service: 用户 and the last
 * four digits of the mobile number.
 */
const newcomer = { mobile: '13700137000', password: 'Newcomer@1', name: '用户7000' };

/** A task of Wang Lan's that one person takes and delivers as a whole. */
function freeTask({ state }: LocalService) {
  // Takes the first match. The pattern looks at the first piece alone, and that piece must have no
  // owner yet, or the newcomer could not claim the task.
  const task = state.tasks.tasks.find(
    ({ publisherId, claimStrategy, stage, listed, pieces: [piece] }) =>
      publisherId === wangLan.id && claimStrategy === 'whole_delivery' && stage === 'published' && listed && !piece?.owner,
  );
  if (!task) throw new Error('Wang Lan has no such task.');
  return task;
}

journey('a newcomer', async ({ service, openProfile, openWindow }) => {
  const { auth, identity, wallet } = service.control;
  const task = freeTask(service);

  // Lin Mu gives a friend her code, and the friend registers with it.
  const inviter = await openProfile(linMu).openWindow('/');
  const before = await figuresOf(inviter);
  await inviter.getByRole('link', { name: '邀请奖励' }).click();
  // A precondition of the story: the inviter starts with nobody invited, so the entry that appears
  // later can only come from this registration.
  await inviter.getByText('还没有人通过你的邀请码注册').waitFor();
  const inviteCode = await inviter.getByRole('definition').first().innerText();

  // Opened without a profile, unlike the other two windows, since this person has no account to be
  // signed in with.
  const page = await openWindow('/');
  await page.getByRole('link', { name: '注册账号' }).click();
  await page.getByRole('heading', { name: '注册账号' }).waitFor();
  await page.getByLabel('手机号').fill(newcomer.mobile);
  await page.getByRole('button', { name: '获取验证码' }).click();
  await page.getByText('验证码已发送，请查收短信。').waitFor();
  // No real message is sent to a phone here, so the code is fetched from the service. It exists
  // only after it was requested, which is why the confirmation is awaited first.
  await page.getByLabel('短信验证码').fill(auth.smsCode(newcomer.mobile, 'register') ?? '');
  await page.getByLabel('新密码').fill(newcomer.password);
  await page.getByLabel('确认密码').fill(newcomer.password);
  await page.getByLabel('邀请码（选填）').fill(inviteCode);
  await page.getByLabel('我已阅读并同意').check();
  await page.getByRole('button', { name: '注册账号' }).click();
  await page.getByText('注册成功，请使用手机号和密码登录。').waitFor();
  // Only the password is typed, so the sign-in form must already hold the mobile number from the
  // registration.
  await page.getByLabel('密码').fill(newcomer.password);
  await page.getByRole('button', { name: '登录工作台' }).click();

  await openSection(inviter, '个人中心');
  await inviter.getByRole('link', { name: '邀请奖励' }).click();
  // Kept for the end of the journey: the same locator first finds the entry as 待完成首单 and much
  // later as 已发放.
  const invitation = inviter.getByRole('listitem').filter({ hasText: newcomer.name });
  await invitation.getByText('待完成首单').waitFor();

  // The newcomer wants to talk about a task of Wang Lan's, who lets them in.
  await openSection(page, '任务市场');
  await page.getByPlaceholder('搜索任务名称或能力标签，回车查询').fill(task.title);
  await page.keyboard.press('Enter');
  const offer = page.getByRole('article').filter({ has: page.getByRole('heading', { name: task.title, exact: true }) });
  await offer.getByRole('button', { name: '沟通' }).click();
  await page.getByRole('button', { name: '发送好友申请' }).click();
  await page.getByRole('button', { name: '已发送好友申请' }).waitFor();

  const publisher = await openProfile(wangLan).openWindow('/');
  await followNotice(publisher, '新的好友申请', '去工作台');
  await publisher.getByRole('tab', { name: '联系人' }).click();
  await publisher.getByRole('button', { name: '新的朋友' }).click();
  await publisher.getByRole('listitem').filter({ hasText: newcomer.name }).getByRole('button', { name: '通过' }).click();
  await publisher.getByText('已通过申请').waitFor();

  // This button takes the place of the sent request once the publisher has accepted. The
  // newcomer's page is not reloaded in between.
  await page.getByRole('button', { name: '发起聊天并发送任务卡片' }).click();
  const card = page.getByRole('log').getByText(task.title, { exact: true });
  await card.waitFor();
  await publisher.getByRole('tab', { name: '会话' }).click();
  // The name is anchored at the start only, because the button's label may go on after it.
  await publisher.getByRole('button', { name: new RegExp(`^${newcomer.name}`) }).click();
  await publisher.getByRole('log').getByText(task.title, { exact: true }).waitFor();

  // The card leads to the task. Whoever takes work proves first who they are.
  await page.getByRole('log').getByText('查看业务卡片').click();
  // Needed twice: the first attempt is stopped by the dialog that asks for an identity, and the
  // same clicks succeed once it is confirmed.
  const takeWhole = async () => {
    await page.getByRole('button', { name: '领取整单' }).click();
    await page.getByRole('button', { name: '确认领取' }).click();
  };
  await takeWhole();
  await page.getByRole('dialog', { name: '当前操作需要实名认证' }).getByRole('button', { name: '去认证' }).click();
  await page.getByLabel('真实姓名').fill('新人');
  await page.getByLabel('身份证号').fill('11010519491231002X');
  // Enter submits the form; no button is pressed for it.
  await page.getByLabel('身份证号').press('Enter');
  await page.getByText('认证已通过，最新状态读取已确认。').waitFor();
  // Leads back to the task, so that the claim can be repeated from there without searching again.
  await page.getByRole('button', { name: '返回继续操作' }).click();
  await takeWhole();
  await page.getByRole('link', { name: '提交整单交付' }).waitFor();

  // Wang Lan hears of it, and of the delivery while she looks at the task.
  await followNotice(publisher, '有人领取了你的任务', '查看任务');
  await publisher.getByRole('button', { name: '查看整单交付' }).click();
  // The publisher stays on this page while the newcomer delivers. The link to accept the delivery
  // must then appear without a reload.
  await publisher.getByRole('heading', { name: '交付中' }).waitFor();
  await page.getByRole('link', { name: '提交整单交付' }).click();
  await page.getByRole('textbox', { name: '整单交付说明' }).fill('150 组问答已按主题归好，互相矛盾的说法都问过店里。');
  await page.getByRole('button', { name: '提交整单交付' }).click();
  await page.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await page.getByText('正式整单交付版本已回读确认；验收结果以当前服务端记录为准。').waitFor();
  // The expected number comes from the service's own notices, where status 0 counts as unread. It
  // is read once, after the delivery is confirmed, and the page is polled until it agrees.
  const unread = service.state.account.noticesOf(wangLan.id).filter(({ status }) => status === 0);
  await expect.poll(() => countUnread(publisher)).toBe(unread.length);
  await publisher.getByRole('link', { name: '核对整单交付并验收' }).click();
  await publisher.getByRole('button', { name: '验收并结算' }).click();
  await publisher.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await publisher.getByText('整单验收与结算记录已回读确认；实际到账以渠道记录为准。').waitFor();

  // The newcomer's page knows it too. It is their first work, and their first money.
  await page.getByText('V1 · 已通过').waitFor();
  await followNotice(page, '交付已验收', '查看任务');
  await openSection(page, '个人中心');
  // The dialog comes up on this visit and is answered before the figures are read. The later visit
  // to the same section expects it to be gone.
  await page.getByRole('dialog', { name: '区域代理商信息共享' }).getByRole('button', { name: '不同意' }).click();
  // Absolute numbers work here, as a new account starts from nothing. The amount belongs to the
  // task that freeTask picks, so demo data that puts another match first would change it.
  expect(await figuresOf(page)).toEqual({ orders: 1, balance: 2_736 });
  await page.getByRole('link', { name: '全部履历' }).click();
  const work = page.getByRole('listitem').filter({ hasText: task.pieces[0]?.title ?? '' });
  await work.getByRole('button', { name: '生成证明' }).waitFor();
  await openSection(page, '个人中心');
  await page.getByRole('link', { name: '钱包', exact: true }).click();
  await page.getByRole('listitem').filter({ hasText: task.title }).getByText('+¥2,736').waitFor();

  // It goes to WeChat once that is bound.
  await page.getByText('提现需要先绑定微信').waitFor();
  // The registration does not reveal the newcomer's id, but claiming the task made them the owner
  // of its piece, so it can be read there.
  const userId = task.pieces[0]?.owner?.userId ?? 0n;
  identity.bindWechat(userId);
  await page.getByRole('button', { name: '刷新', exact: true }).click();
  // Waits for the hint to disappear; asking for the withdrawal earlier would still meet an account
  // without WeChat.
  await page.getByText('提现需要先绑定微信').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '申请提现' }).click();
  await page.getByLabel('提现金额').fill('100');
  await page.getByRole('button', { name: '确认并预占资金' }).click();
  await page.getByText('等待初审').waitFor();
  const withdrawal = service.state.wallet.withdrawals.at(-1)?.id ?? 0n;
  wallet.pass(withdrawal);
  // The second pass is no repetition by mistake: a withdrawal goes through two reviews before its
  // transfer can end.
  wallet.pass(withdrawal);
  wallet.transferEnds(withdrawal, 'received');
  await followNotice(page, '提现待确认收款', '查看钱包');
  await page.getByRole('button', { name: '刷新到账状态' }).click();
  await page.getByText('提现 ¥100 已到账微信零钱').waitFor();

  // The task has ended without a refund: Lin Mu has her reward.
  await openSection(inviter, '个人中心');
  await inviter.getByRole('link', { name: '邀请奖励' }).click();
  // The reward is paid once the friend's first task is settled, so this can't be checked any
  // earlier in the story.
  await invitation.getByText('已发放').waitFor();
  expect((await figuresOf(inviter)).balance).toBeCloseTo(before.balance + 20);
  await inviter.getByRole('link', { name: '钱包', exact: true }).click();
  await inviter.getByRole('listitem').filter({ hasText: '邀请好友奖励' }).getByText('+¥20').waitFor();
});
