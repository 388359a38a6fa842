import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { LocalService } from '#local-service/server.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const newcomer = { mobile: '13700137000', password: 'Newcomer@1' };
const idCard = '11010519491231002X';
const copiedIdCard = '110105 19491231 002x';

async function register(page: Page, service: LocalService) {
  await page.getByLabel('手机号').fill(newcomer.mobile);
  await page.getByRole('button', { name: '获取验证码' }).click();
  await page.getByText('验证码已发送，请查收短信。').waitFor();
  await page.getByLabel('短信验证码').fill(service.control.auth.smsCode(newcomer.mobile, 'register') ?? '');
  await page.getByLabel('新密码').fill(newcomer.password);
  await page.getByLabel('确认密码').fill(newcomer.password);
  await page.getByLabel('我已阅读并同意').check();
  await page.getByRole('button', { name: '注册账号' }).click();
  await page.getByText('注册成功，请使用手机号和密码登录。').waitFor();
  await page.getByLabel('密码').fill(newcomer.password);
  await page.getByRole('button', { name: '登录工作台' }).click();
  await page.getByRole('heading', { name: '工作台' }).waitFor();
}

/** A task whose nodes are taken one by one, and of which nobody has taken any. */
function freeTask({ state }: LocalService) {
  const task = state.tasks.tasks.find(
    ({ claimStrategy, stage, pieces }) => claimStrategy === 'by_node' && stage === 'published' && pieces.every(({ owner }) => !owner),
  );
  if (!task) throw new Error('The demo has no such task.');
  return task;
}

async function verify(page: Page) {
  await page.getByLabel('真实姓名').fill('新人');
  await page.getByLabel('身份证号').clear();
  await page.getByLabel('身份证号').focus();
  await page.keyboard.insertText(copiedIdCard);
  await page.getByLabel('身份证号').press('Enter');
}

async function claimFirstNode(page: Page) {
  await page.getByRole('button', { name: '确认领取此节点' }).first().click();
  await page.getByRole('button', { name: '确认并生成回执' }).click();
}

journey('a newcomer who may not take work yet verifies, and comes back to take it', async ({ service, openWindow }) => {
  const { title } = freeTask(service);
  const page = await openWindow('/register');
  await register(page, service);
  await page.getByRole('button', { name: '任务市场' }).first().click();
  const search = page.getByPlaceholder('搜索任务名称或能力标签，回车查询');
  await search.fill(title);
  await search.press('Enter');
  await page.getByRole('button', { name: `查看任务详情：${title}`, exact: true }).click();
  await page.getByRole('button', { name: '选择可领取节点' }).click();
  await claimFirstNode(page);

  const question = page.getByRole('dialog', { name: '当前操作需要实名认证' });
  await question.waitFor();
  expect(await question.getByRole('button', { name: '稍后' }).evaluate((button) => button === document.activeElement)).toBe(true);
  await checkScreen(page, 'identity-required');
  await question.getByRole('button', { name: '去认证' }).click();
  await verify(page);
  await page.getByText('认证已通过，最新状态读取已确认。').waitFor();
  await checkScreen(page, 'identity-verified');
  await page.getByRole('button', { name: '返回继续操作' }).click();

  // The nodes are in view, as they were.
  await claimFirstNode(page);
  await page.getByText('领取成功，已生成不可变回执').waitFor();
  await page.getByRole('link', { name: '返回', exact: true }).click();
  await expect.poll(() => search.inputValue()).toBe(title);
});

journey('a verification of which nobody knows the outcome is not sent again blindly', async ({ service, openWindow, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  const page = await openWindow('/register');
  await register(page, service);
  await page.goto('/me/identity');
  await page.getByLabel('真实姓名').fill('新人');
  await page.getByLabel('身份证号').fill(idCard.slice(0, -1));
  await page.getByLabel('身份证号').press('Enter');
  await page.getByText('身份证号格式、出生日期或校验位不正确，请核对。').waitFor();
  await checkScreen(page, 'identity');
  await page.getByRole('button', { name: '刷新状态' }).click();
  await expect.poll(() => page.getByLabel('真实姓名').inputValue()).toBe('新人');

  service.control.next({ path: 'identity/verify' }, { lose: 'answer' });
  service.control.next({ path: 'identity/status' }, { lose: 'request' });
  await verify(page);
  await page.getByText('核验后的状态尚未确认。请重新读取；确认前不要再次提交。').waitFor();
  await checkScreen(page, 'identity-unconfirmed');
  await page.getByRole('button', { name: '重新读取' }).click();
  await page.getByText('实名认证长期有效。').waitFor();
  expect(service.control.requests({ path: 'identity/verify' })).toHaveLength(1);
});
