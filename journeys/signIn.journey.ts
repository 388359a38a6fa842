import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, chenYu } = demoUsers;
const newcomer = '13700137000';

journey('a demo account signs in, in all windows of the browser', async ({ openWindow }) => {
  const page = await openWindow('/');
  await page.getByRole('heading', { name: '登录Telvaro管家' }).waitFor();
  await checkScreen(page, 'login');
  // The service in small has no installer. That must not cost anybody the page that they are on.
  const download = page.waitForEvent('download');
  await page.getByRole('link', { name: '下载客户端' }).click();
  await (await download).failure();
  await page.getByLabel('手机号').fill(linMu.mobile);
  await page.getByLabel('密码').fill(linMu.password);
  await page.getByRole('button', { name: '登录' }).click();
  await page.waitForURL('/messages');
  await checkScreen(page, 'messages');

  const second = await openWindow('/login');
  await second.waitForURL('/messages');
});

journey('who has to sign in sees the page begin, in its own colours, before the app has come', async ({ openWindow, openProfile }) => {
  const intro = '把复杂业务变成清晰的下一步';
  const visitor = await openWindow('/login');
  await visitor.evaluate(() => localStorage.setItem('telvaro-ui-appearance-v1:guest', '{"mode":"dark"}'));
  const letAppCome = await holdApp(visitor);
  await visitor.goto('/messages', { waitUntil: 'commit' });
  await visitor.getByText(intro).waitFor();
  expect(await visitor.locator('html').getAttribute('data-mode')).toBe('dark');
  await visitor.evaluate(countEmptyFrames);
  letAppCome();
  await visitor.getByRole('heading', { name: '登录Telvaro管家' }).waitFor();
  expect(await visitor.locator('html').getAttribute('data-empty-frames')).toBe('0');

  const member = await openProfile(linMu).openWindow('/messages');
  await holdApp(member);
  await member.reload({ waitUntil: 'commit' });
  await member.getByText('加载中…').waitFor();
  expect(await member.getByText(intro).count()).toBe(0);
});

/** Runs in the page: the half of it that stands there must stay. */
function countEmptyFrames(): void {
  let count = 0;
  const look = () => {
    if (!document.querySelector('.tv-login-intro')) count += 1;
    document.documentElement.dataset.emptyFrames = String(count);
    requestAnimationFrame(look);
  };
  look();
}

/** Keeps the app's script from the next page of the window until the answer is called. */
async function holdApp(page: Page): Promise<() => void> {
  let letCome = () => {};
  const free = new Promise<void>((resolve) => {
    letCome = resolve;
  });
  await page.route('**/assets/start-*.js', async (route) => {
    await free;
    await route.continue();
  });
  return letCome;
}

journey('a reload in the middle of a sign-in does not end it', async ({ service, openWindow }) => {
  const page = await openWindow('/login');
  const profile = service.control.next({ path: 'user/profile' }, { hold: 'answer' });
  await page.getByLabel('手机号').fill(linMu.mobile);
  await page.getByLabel('密码').fill(linMu.password);
  await page.getByLabel('密码').press('Enter');
  await expect.poll(() => service.control.requests({ path: 'user/profile' })).toHaveLength(1);
  await page.reload();
  profile.release();
  await page.getByRole('heading', { name: '工作台' }).waitFor();
});

journey('a password sign-in passes a real proof of work', async ({ service, openWindow }) => {
  service.control.humanVerification.demand();
  const page = await openWindow('/login');
  await page.getByLabel('手机号').fill(chenYu.mobile);
  await page.getByLabel('密码').fill(chenYu.password);
  await page.getByLabel('密码').press('Enter');
  const verification = page.getByRole('dialog', { name: '登录安全验证' });
  await verification.getByRole('checkbox').waitFor();
  await checkScreen(page, 'login-verification');
  await page.keyboard.press('Escape');
  await page.getByText('已取消人机验证').waitFor();

  await page.keyboard.press('Enter');
  await page.getByRole('checkbox', { name: '我不是机器人' }).press('Space');
  await page.getByRole('heading', { name: '工作台' }).waitFor();
  expect(new URL(page.url()).pathname).toBe('/messages');
});

journey('a newcomer registers, signs in by SMS and gives the code of an authenticator', async ({ service, openWindow }) => {
  const page = await openWindow('/login');
  await page.getByRole('link', { name: '忘记密码？' }).click();
  await page.getByRole('button', { name: '获取验证码' }).waitFor();
  await checkScreen(page, 'forgot-password');
  await page.getByRole('link', { name: '返回登录' }).first().click();
  await page.getByRole('link', { name: '注册账号' }).click();
  await page.getByRole('heading', { name: '注册账号' }).waitFor();
  await page.getByLabel('手机号').fill(newcomer);
  await page.getByRole('button', { name: '获取验证码' }).click();
  await page.getByText('验证码已发送，请查收短信。').waitFor();
  await page.getByLabel('短信验证码').fill(service.control.auth.smsCode(newcomer, 'register') ?? '');
  await page.getByLabel('新密码').fill('Newcomer@1');
  await page.getByLabel('确认密码').fill('Newcomer@1');
  await page.getByLabel('我已阅读并同意').check();
  await checkScreen(page, 'register');
  await page.getByRole('button', { name: '注册账号' }).click();
  await page.getByText('注册成功，请使用手机号和密码登录。').waitFor();

  service.control.auth.useAuthenticator(newcomer, '246810');
  await page.getByRole('tab', { name: '短信验证码' }).click();
  await page.getByLabel('手机号').fill(newcomer);
  await page.getByRole('button', { name: '获取验证码' }).click();
  await page.getByText('秒后重发').waitFor();
  await page.getByLabel('短信验证码', { exact: true }).fill(service.control.auth.smsCode(newcomer, 'login') ?? '');
  await page.getByRole('button', { name: '登录工作台' }).click();

  const oneTimeCode = page.getByLabel('Google Authenticator 中的6位动态验证码');
  await oneTimeCode.fill('111111');
  await oneTimeCode.press('Enter');
  await page.getByText('动态验证码不正确').waitFor();
  await checkScreen(page, 'one-time-code');
  await oneTimeCode.fill('246810');
  await oneTimeCode.press('Enter');
  await page.getByRole('heading', { name: '工作台' }).waitFor();
});

journey('a code scanned and confirmed in WeChat signs in', async ({ service, openWindow }) => {
  const page = await openWindow('/login');
  await page.getByRole('tab', { name: '微信扫码' }).click();
  await page.getByRole('img', { name: 'Telvaro小程序登录码，请用微信扫一扫' }).waitFor();
  const confirmationCode = (await page.getByText(/^确认码：\d{6}$/).innerText()).slice(-6);
  await checkScreen(page, 'login-wechat');

  service.control.wechatLogin.scan(confirmationCode);
  await page.getByText('已扫码，请在Telvaro小程序核对确认码并点击确认登录。').waitFor();
  const profile = service.control.next({ path: 'user/profile' }, { hold: 'answer' });
  service.control.wechatLogin.confirm(confirmationCode, linMu.id);
  await page.getByText('授权成功，正在登录…').waitFor();
  profile.release();
  await page.getByRole('heading', { name: '工作台' }).waitFor();
  expect(new URL(page.url()).pathname).toBe('/messages');
});

journey('a new privacy policy waits for the user, and is gone once it is accepted', async ({ service, openWindow, allowError }) => {
  // The page behind may still be reading when the sign-out ends the session.
  allowError(/status of 401/);
  service.control.agreements.publish('privacy', { version: '2.1', changeSummary: '新增实名认证信息的保存期限。' });
  const page = await openWindow('/login');
  const signIn = async () => {
    await page.getByLabel('手机号').fill(linMu.mobile);
    await page.getByLabel('密码').fill(linMu.password);
    await page.getByRole('button', { name: '登录工作台' }).click();
  };
  await signIn();
  await page.getByRole('button', { name: '不同意并退出登录' }).click();
  await signIn();

  const gate = page.getByRole('alertdialog', { name: '隐私政策已更新' });
  await gate.getByRole('button', { name: '查看全文' }).click();
  await gate.getByText('我们只为提供服务而处理你的个人信息。').waitFor();
  await checkScreen(page, 'agreement-gate');
  await gate.getByRole('button', { name: '同意并继续' }).click();
  await gate.waitFor({ state: 'detached' });

  await page.reload();
  await page.getByRole('heading', { name: '工作台' }).waitFor();
  expect(service.control.requests({ path: 'agreement/accept' })).toHaveLength(1);
});

journey('another client has its user verified on the captcha page', async ({ service, openWindow }) => {
  const session = service.control.humanVerification.startVendorSession();
  const page = await openWindow(`/captcha-app.html#session=${session}`);
  await checkScreen(page, 'captcha');
  await page.getByRole('button', { name: '开始验证' }).click();
  await page.getByRole('button', { name: '取消' }).click();
  await page.getByText('人机验证未通过或已取消，请重试。').waitFor();
  await page.getByRole('button', { name: '开始验证' }).click();
  await page.getByRole('button', { name: '通过验证' }).click();
  await page.getByText('验证已完成，正在返回登录页面。').waitFor();
  expect(service.control.humanVerification.isVendorSessionVerified(session)).toBe(true);

  await page.goto(`/captcha-app.html#session=${service.control.humanVerification.startVendorSession()}`);
  await page.getByRole('button', { name: '开始验证' }).click();
  await page.getByRole('button', { name: '通过验证' }).waitFor();
});
