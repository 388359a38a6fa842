/*
 * Plays sign-in, registration and their agreements through the real page, router and
 * `AuthProvider`, with just the HTTP client replaced by spies. `open` renders the page with a
 * remembered way back, `field` and `press` reach its controls by their visible labels, and
 * `holdPosts` keeps an answer back where a test depends on what happens before it arrives. The
 * tests then compare what was sent, where the focus stands and which heading is open. The stored
 * session is shared by all tests, so it is cleared before each of them.
 */
import { act, cleanup, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { MemoryRouter, Route, Routes } from 'react-router';
import { beforeEach, expect, test, vi } from 'vitest';
import { AuthProvider } from '#web/features/auth/AuthProvider.tsx';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { RequestError } from '#web/shared/api/requestError.ts';
import { clearSession, hasSession } from '#web/shared/session/sessionStore.ts';
import LoginPage from './LoginPage.tsx';

const base = '/app-api/vizid/app/auth';
/**
 * The user id lies beyond the integers that a JavaScript number holds exactly, so it has to stay a
 * string.
 */
const session = { accessToken: 'a', refreshToken: 'r', userId: '9007199254740993123' };

/**
 * Without a delay, user-event waits for no timer between two keys, which also lets it type while
 * the clock is faked.
 */
const user = userEvent.setup({ delay: null });
const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
const press = (name: string) => user.click(screen.getByRole('button', { name }));

// Whoever is still signed in would be redirected at once and see no form. The `get` spy set here
// is also what the agreement test below gives another answer.
beforeEach(() => {
  clearSession();
  vi.spyOn(httpClient, 'get').mockResolvedValue({ captchaRequired: false });
});

/** Holds what is sent until the test answers it. */
function holdPosts() {
  // Posts are queued in the order of sending and stay pending. `answer` settles the first of them,
  // within `act` so that React has applied the result before the test looks.
  const answers: ((data: unknown) => void)[] = [];
  const post = vi.spyOn(httpClient, 'post').mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  return { post, answer: (data: unknown) => act(async () => answers[0]?.(data)) };
}

/**
 * The state carries `/tasks/12` as the way back, so its heading proves that a sign-in led there.
 * The two form routes have different keys: going from one to the other mounts a new form, and what
 * survives must have been handed over.
 */
function open(path: string) {
  render(
    <MemoryRouter initialEntries={[{ pathname: path, state: { from: '/tasks/12' } }]}>
      <AuthProvider>
        <Routes>
          <Route path="/login" element={<LoginPage key="login" mode="login" />} />
          <Route path="/register" element={<LoginPage key="register" mode="register" />} />
          <Route path="/capabilities" element={<h1>能力市场</h1>} />
          <Route path="/tasks/12" element={<h1>任务</h1>} />
        </Routes>
      </AuthProvider>
    </MemoryRouter>,
  );
}

test('a refused sign-in keeps what was typed, an accepted one opens the page that was asked for', async () => {
  // The rejection is used up by the first post; those after it get the session.
  const post = vi.spyOn(httpClient, 'post').mockRejectedValueOnce(new Error('手机号或密码错误')).mockResolvedValue(session);
  open('/login');
  // The first three digits are full-width, yet `13800138000` is what gets sent. Enter without a
  // password posts nothing, since the two requests counted at the end are the refused and the
  // accepted one.
  await user.type(field('手机号'), '１３８00138000{Enter}');
  expect([screen.getByRole('alert').textContent, document.activeElement]).toEqual(['请输入账户密码', field('密码')]);
  await user.type(field('密码'), ' secret{Enter}');
  expect((await screen.findByText('手机号或密码错误')).role).toBe('alert');
  expect(field('密码').value).toBe(' secret');

  await press('登录工作台');
  expect(await screen.findByRole('heading', { name: '任务' })).toBeTruthy();
  // The number is normalised, but the password keeps its leading blank: in a password a blank
  // counts. The second request equals the first, although nothing was typed again.
  const request = [`${base}/password/login`, { mobile: '13800138000', password: ' secret' }];
  expect(post.mock.calls.map(([path, body]) => [path, body])).toEqual([request, request]);
});

test('whoever leaves before the answer is neither signed in nor called back', async () => {
  const { post, answer } = holdPosts();
  open('/login');
  await user.type(field('手机号'), '13800138000');
  // The second Enter falls into the running request and must not send another, hence the one call
  // counted below.
  await user.type(field('密码'), 'secret{Enter}{Enter}');
  await user.click(screen.getByRole('link', { name: '暂不登录，继续浏览' }));
  // The answer is a valid session, but the form is gone by now: it must neither be stored nor lead
  // to `/tasks/12`.
  await answer(session);
  expect([post.mock.calls.length, hasSession(), screen.getByRole('heading').textContent]).toEqual([1, false, '能力市场']);
});

test('another way of signing in keeps the number and forgets the secrets', async () => {
  holdPosts();
  open('/login');
  await user.type(field('手机号'), '13800138000');
  await user.type(field('密码'), 'secret');
  // Choosing the method that is already chosen must not empty the password. The click also puts
  // the focus on the tabs for the arrow keys below.
  await user.click(screen.getByRole('tab', { name: '账户密码' }));
  // With Alt the arrow is the browser's own way back, so the tabs have to leave it alone.
  await user.keyboard('{Alt>}{ArrowLeft}{/Alt}');
  expect(field('密码').value).toBe('secret');
  await user.keyboard('{ArrowLeft}');
  expect(document.activeElement?.textContent).toBe('微信扫码');
  // Going to WeChat and back is a real change of method: the number stays, the password is
  // emptied.
  await user.keyboard('{ArrowRight}');
  expect([field('手机号').value, field('密码').value]).toEqual(['13800138000', '']);
});

test('whoever’s WeChat knows no telephone number goes on by SMS', async () => {
  // One stub answers whatever is read here, so the object holds both the captcha flag and the
  // fields of the WeChat code.
  const code = {
    captchaRequired: false,
    state: 's',
    expiresInSeconds: 60,
    pollIntervalMillis: 1_000,
    authUrl: 'https://open.weixin.qq.com/connect',
  };
  vi.spyOn(httpClient, 'get').mockResolvedValue(code);
  vi.spyOn(httpClient, 'post').mockResolvedValue({ status: 'phone_required' });
  open('/login');
  await user.click(screen.getByRole('tab', { name: '微信扫码' }));
  await user.click(await screen.findByRole('button', { name: '用短信验证码登录' }));
  // The focus moves only once the other form is there, so this has to wait.
  await waitFor(() => expect(document.activeElement).toBe(field('手机号')));
  expect(screen.getByRole('tab', { selected: true }).textContent).toBe('短信验证码');
});

test('a code can be asked for once a minute', async () => {
  // The faked clock also runs along with real time; otherwise the waits inside the testing tools
  // could hang.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const { post, answer } = holdPosts();
  open('/login');
  await user.click(screen.getByRole('tab', { name: '短信验证码' }));
  // Without a number this is refused on the spot and posts nothing, so it is not among the two
  // calls counted at the end.
  await press('获取验证码');
  expect(screen.getByRole('alert').textContent).toBe('请输入正确的 11 位手机号');
  await user.type(field('手机号'), '13800138000');
  await press('获取验证码');
  await answer(null);
  expect(screen.getByRole<HTMLButtonElement>('button', { name: '60 秒后重发' }).disabled).toBe(true);
  expect(screen.getByRole('status').textContent).toBe('验证码已发送，请查收短信。');
  // Passing 60 seconds brings the button back under its first name, by which the next line finds
  // it.
  act(() => void vi.advanceTimersByTime(60_000));
  await press('获取验证码');
  expect(post).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});

test('a new account leads to the sign-in, which still knows the number and the way back', async () => {
  // The single rejection goes first although it is written last: the first registration fails, the
  // second one and the sign-in after it succeed.
  const post = vi.spyOn(httpClient, 'post').mockResolvedValue(session).mockRejectedValueOnce(new RequestError('网络连接失败'));
  open('/register');
  await user.type(field('手机号'), '13700137000');
  await user.type(field('短信验证码'), '123456');
  await user.type(field('新密码'), 'Newcomer@1');
  await user.type(field('确认密码'), 'Newcomer@1');
  await user.type(field('邀请码（选填）'), 'ab12cd');
  await user.click(field('我已阅读并同意'));
  await press('注册账号');
  // After a lost connection nobody knows whether the account was made, so the message also points
  // to the sign-in.
  await screen.findByText('网络连接失败；若账号已注册成功，可直接用手机号和密码登录。');
  await press('注册账号');
  expect(await screen.findByText('注册成功，请使用手机号和密码登录。')).toBeTruthy();
  // This is the first, failed try. The invitation code typed as `ab12cd` goes out in capitals, and
  // the one tick stands for both agreements.
  expect(post.mock.calls[0]?.slice(0, 2)).toEqual([
    `${base}/sms/register`,
    {
      mobile: '13700137000',
      code: '123456',
      password: 'Newcomer@1',
      inviteCode: 'AB12CD',
      acceptedUserService: true,
      acceptedPrivacy: true,
    },
  ]);
  // The sign-in is a newly mounted form, so the number was passed on to it; `/tasks/12` came along
  // in the same way, as the heading below shows.
  expect(field('手机号').value).toBe('13700137000');
  await user.type(field('密码'), 'Newcomer@1{Enter}');
  expect(await screen.findByRole('heading', { name: '任务' })).toBeTruthy();

  // The old page has to go before another is rendered, or the labels would be found twice. The
  // empty number then shows that it was not kept beyond that one move.
  cleanup();
  clearSession();
  open('/login');
  expect(field('手机号').value).toBe('');
});

test('a number may be typed in groups', async () => {
  const { post } = holdPosts();
  open('/login');
  // The number has the focus from the start, so the keys below need no click and one Tab leads to
  // the password.
  await waitFor(() => expect(document.activeElement).toBe(field('手机号')));
  // Thirteen characters are typed, and the eleven digits among them are sent: the separators must
  // not use up the room for digits.
  await user.keyboard('138 0013-8000{Tab}secret{Enter}');
  expect(post.mock.calls[0]?.[1]).toEqual({ mobile: '13800138000', password: 'secret' });
});

test('a number copied with the country and blanks in it keeps its last digits, and is not pasted twice', async () => {
  open('/register');
  await user.click(field('手机号'));
  // Invisible direction marks surround the number. Its digits are 8613800138000, of which the last
  // eleven remain.
  await user.paste('\u202d+86 138-0013-8000\u202c');
  // The field is already full; pasting the same number again must leave it as it is.
  await user.paste('138 0013 8000');
  await user.click(field('短信验证码'));
  await user.paste('246 810');
  expect([field('手机号').value, field('短信验证码').value]).toEqual(['13800138000', '246810']);
});

test('a password that is too long is refused, not cut', async () => {
  open('/register');
  // Eight characters nine times make 72, above the limit of 64. A silently shortened password
  // would differ from the one its owner knows.
  const password = 'Abcdefg1'.repeat(9);
  await user.type(field('手机号'), '13700137000');
  await user.type(field('短信验证码'), '123456');
  for (const label of ['新密码', '确认密码']) {
    await user.click(field(label));
    await user.paste(password);
  }
  await press('注册账号');
  expect([screen.getByRole('alert').textContent, field('新密码').value]).toEqual([expect.stringMatching('密码需为 8–64 位'), password]);
});

test('an agreement that comes late is shown neither in place of another nor after it was closed', async () => {
  const answers: ((document: object) => void)[] = [];
  // Reads are answered by index: 0 is the first agreement, 1 the second. This holds as long as
  // opening `/register` reads nothing itself.
  vi.mocked(httpClient.get).mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  open('/register');
  await press('《用户服务协议》');
  await press('关闭');
  await press('《隐私政策》');
  // The first agreement was closed before its answer came, so the dialog goes on loading the
  // second.
  await act(async () => answers[0]?.({ title: '用户服务协议' }));
  expect(screen.getByRole('dialog').textContent).toBe('正在加载协议关闭');
  await act(async () => answers[1]?.({ title: '隐私政策', content: '正文' }));
  expect(screen.getByRole('dialog').textContent).toBe('隐私政策正文关闭');
  // From its text a long one is scrolled by keyboard.
  await user.tab();
  expect(document.activeElement?.textContent).toBe('正文');
});
