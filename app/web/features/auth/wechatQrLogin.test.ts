import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Row } from '#web/shared/api/answerReaders.ts';
import { RequestError } from '#web/shared/api/requestError.ts';
import { createWechatQrLogin } from './wechatQrLogin.ts';

const ticket = {
  state: 's1',
  pollSecret: 'p'.repeat(43),
  verificationCode: '123456',
  qrImage: 'data:image/png;base64,iVBORw0KGgo=',
  expiresInSeconds: 60,
  pollIntervalMillis: 2_000,
};
const session = { status: 'success', accessToken: 'a', refreshToken: 'r' };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Polls are answered in this order; the last answer comes again and again. */
function open(start: Row, ...answers: Row[]) {
  const views: string[] = [];
  const poll = vi.fn(
    async (_state: string, _signal: AbortSignal, _secret: string, _requestId: string) =>
      (answers.length > 1 ? answers.shift() : answers[0]) ?? {},
  );
  const onLogin = vi.fn(async () => undefined);
  const login = createWechatQrLogin({
    start: async () => start,
    poll,
    onView: ({ status, message }) => views.push(`${status} ${message}`),
    onLogin,
  });
  return { login, views, poll, onLogin };
}

test.each([
  ['no state', { state: '' }],
  ['no lifetime', { expiresInSeconds: 0 }],
  ['a picture from elsewhere', { qrImage: 'https://example.com/code.png' }],
  ['a short secret', { pollSecret: 'p' }],
  ['an authorisation page of another host', { qrImage: '', authUrl: 'https://open.weixin.qq.com.example.com/connect' }],
])('a ticket with %s is refused', async (_name, flaw) => {
  const { login, views } = open({ ...ticket, ...flaw });
  await login.refresh();
  expect(views.at(-1)).toBe('error 微信二维码响应无效，请刷新重试');
});

test.each([
  [500, 1_000],
  [undefined, 2_000],
  [60_000, 10_000],
])('a wished interval of %s ms leads to a poll every %s ms', async (pollIntervalMillis, everyMs) => {
  const { login, poll } = open({ ...ticket, pollIntervalMillis }, { status: 'waiting' });
  void login.refresh();
  await vi.advanceTimersByTimeAsync(everyMs * 3 - 1);
  expect(poll).toHaveBeenCalledTimes(2);
  login.stop();
});

test('a scanned and confirmed code signs in and ends the polling', async () => {
  const { login, views, poll, onLogin } = open(ticket, { status: 'waiting' }, { status: 'scanned' }, session);
  void login.refresh();
  await vi.advanceTimersByTimeAsync(90_000);
  expect(views.map((view) => view.split(' ')[0])).toEqual(['loading', 'waiting', 'waiting', 'scanned', 'success']);
  expect([poll.mock.calls.length, onLogin.mock.calls.length]).toEqual([3, 1]);
});

test.each([
  ['a session without its refresh token', { ...session, refreshToken: ' ' }, 'error 微信登录响应缺少有效会话，请刷新重试'],
  ['a refusal with its reason', { status: 'denied', message: '你已取消授权' }, 'denied 你已取消授权'],
  ['a WeChat without a telephone number', { status: 'phone_required' }, 'phone_required 请验证手机号，完成微信登录。'],
  ['an unknown status', { status: 'toString' }, 'error 微信登录状态无效，请刷新重试'],
])('%s ends the attempt and signs nobody in', async (_name, answer, view) => {
  const { login, views, poll, onLogin } = open(ticket, answer);
  void login.refresh();
  await vi.advanceTimersByTimeAsync(90_000);
  expect(views.at(-1)).toBe(view);
  expect([poll.mock.calls.length, onLogin.mock.calls.length]).toEqual([1, 0]);
});

test('a lost poll is sent again, and its answer is the one that was lost', async () => {
  const { login, views, poll, onLogin } = open(ticket, { status: 'waiting' }, session);
  poll.mockRejectedValueOnce(new RequestError('网络连接失败，请检查网络后重试')).mockRejectedValueOnce(new RequestError('', { code: 502 }));
  void login.refresh();
  await vi.advanceTimersByTimeAsync(8_000);
  const ids = poll.mock.calls.map(([, , , requestId]) => requestId);
  expect([views.at(-1)?.split(' ')[0], onLogin.mock.calls.length]).toEqual(['success', 1]);
  expect([new Set(ids.slice(0, 3)).size, new Set(ids).size]).toEqual([1, 2]);
});

test('nothing is asked after the code has expired', async () => {
  const { login, views, poll } = open(ticket, { status: 'waiting' });
  void login.refresh();
  await vi.advanceTimersByTimeAsync(60_000);
  const polls = poll.mock.calls.length;
  await vi.advanceTimersByTimeAsync(60_000);
  expect([views.at(-1), poll.mock.calls.length]).toEqual(['expired 二维码已过期，请刷新后重新扫码。', polls]);
});

test('a code that expired while the computer slept is not asked about', async () => {
  const { login, views, poll } = open(ticket, { status: 'waiting' });
  void login.refresh();
  await vi.advanceTimersByTimeAsync(3_000);
  vi.setSystemTime(Date.now() + 3_600_000);
  await vi.advanceTimersByTimeAsync(3_000);
  expect([views.at(-1), poll.mock.calls.length]).toEqual(['expired 二维码已过期，请刷新后重新扫码。', 1]);
});

test('an answer to the code before is dropped', async () => {
  const { login, views, poll, onLogin } = open(ticket, session);
  const answers: ((answer: Row) => void)[] = [];
  poll.mockReturnValueOnce(new Promise((resolve) => answers.push(resolve)));
  void login.refresh();
  await vi.advanceTimersByTimeAsync(2_000);
  void login.refresh();
  answers[0]?.(session);
  await vi.advanceTimersByTimeAsync(0);
  expect([views.at(-1)?.split(' ')[0], onLogin.mock.calls.length]).toEqual(['waiting', 0]);
  login.stop();
});
