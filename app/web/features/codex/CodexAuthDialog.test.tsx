import { act, fireEvent, render, screen } from '@testing-library/react';
import { StrictMode } from 'react';
import { MemoryRouter, useNavigate } from 'react-router';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { noConnection, refusal, serveConnector } from '#web/shared/connector/testConnector.ts';
import { requestCodexLogin } from '#web/shared/connector/userRequests.ts';
import { clearSession, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { CodexAuthDialog } from './CodexAuthDialog.tsx';

const cancelled = '已取消 Codex 登录，可再次点击连接。';
const pending = { id: 's1', state: 'pending' };
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const press = async (name: string) => {
  fireEvent.click(screen.getByRole('button', { name }));
  await pass(0);
};

const LeavePage = () => {
  const navigate = useNavigate();
  return (
    <button type="button" onClick={() => navigate('/tasks')}>
      离开
    </button>
  );
};

/** Asks for the sign-in, as an operation does, and keeps how that ended. */
async function ask(authMode = 'chatgpt', signal = new AbortController().signal) {
  const ends: string[] = [];
  requestCodexLogin(authMode, signal).then(
    () => ends.push('signed in'),
    (failure) => ends.push(failure.message),
  );
  await pass(0);
  return ends;
}

beforeEach(() => {
  vi.useFakeTimers();
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
  render(
    <StrictMode>
      <MemoryRouter>
        <CodexAuthDialog />
        <LeavePage />
      </MemoryRouter>
    </StrictMode>,
  );
});
afterEach(() => void vi.useRealTimers());

test('an API key signs in at once and is gone from the screen as soon as it is sent', async () => {
  const calls = serveConnector({ '/auth/start': [{ state: 'failed', error: '凭据无效' }, { state: 'completed' }] });
  const ends = await ask('api_key');
  expect(screen.getAllByRole('button', { pressed: true }).map(({ textContent }) => textContent)).toEqual(['API Key']);
  expect(screen.queryByRole('button', { pressed: false })).toBeNull();

  const field = screen.getByLabelText<HTMLInputElement>(/OpenAI API Key/);
  for (const key of [' sk-wrong ', 'sk-right']) {
    fireEvent.change(field, { target: { value: key } });
    await press('验证并继续连接');
    expect(field.value).toBe('');
  }
  expect(calls.map(({ body }) => JSON.parse(body))).toEqual([
    { method: 'api_key', token: 'sk-wrong' },
    { method: 'api_key', token: 'sk-right' },
  ]);
  expect([ends, screen.queryByRole('dialog')]).toEqual([['signed in'], null]);
});

test('a sign-in in the browser is followed through failed polls to its end', async () => {
  const calls = serveConnector({
    '/auth/start': [pending],
    '/auth/poll': [pending, refusal({ error: '暂时无法检查' }), { state: 'cancelled' }, { state: 'completed' }],
  });
  const polls = () => calls.filter(({ path }) => path === '/auth/poll').length;
  const ends = await ask();
  await press('打开浏览器登录');
  expect(screen.getByRole('button', { name: '等待登录完成' })).toHaveProperty('disabled', true);
  await pass(500);
  expect(polls()).toBe(1);
  await pass(1_500);
  expect(screen.getByRole('alert').textContent).toBe('暂时无法检查');
  await pass(1_500);
  expect([polls(), screen.getByRole('alert').textContent]).toEqual([3, '登录已取消，请重试。']);

  await press('打开浏览器登录');
  await pass(500);
  expect(ends).toEqual(['signed in']);
  await pass(10_000);
  expect([polls(), calls.some(({ path }) => path === '/auth/cancel')]).toEqual([4, false]);
});

test.each<[string, (caller: AbortController) => unknown, string]>([
  ['the cancel button', () => press('取消'), cancelled],
  ['Escape', () => fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' }), cancelled],
  ['a change of page', () => fireEvent.click(screen.getByText('离开')), cancelled],
  ['a sign-out', () => act(() => clearSession()), cancelled],
  ['the end of the operation that asks', (caller) => act(() => caller.abort()), '已取消 Codex 登录，原操作未继续。'],
])('%s ends the request and calls off what is pending', async (_name, leave, reason) => {
  const calls = serveConnector({ '/auth/start': [pending], '/auth/poll': [pending], '/auth/cancel': [noConnection] });
  const caller = new AbortController();
  const ends = await ask('chatgpt', caller.signal);
  await press('打开浏览器登录');
  await leave(caller);
  await pass(0);
  expect([ends, screen.queryByRole('dialog')]).toEqual([[reason], null]);
  expect(calls.at(-1)).toMatchObject({ path: '/auth/cancel', body: '{"id":"s1"}' });
  await pass(5_000);
  expect(calls.at(-1)?.path).toBe('/auth/cancel');
});

test('an attempt that begins only after the dialog has gone is called off', async () => {
  const waiting: ((answer: Response) => void)[] = [];
  const calls = serveConnector({ '/auth/start': [() => new Promise((answer) => void waiting.push(answer))] });
  await ask();
  await press('打开浏览器登录');
  await press('取消');
  waiting[0]?.(Response.json(pending));
  await pass(0);
  expect(calls.map(({ path }) => path)).toEqual(['/auth/start', '/auth/cancel']);
});

test.each(['chatgpt', 'api_key'])(
  'who is typing when the dialog for %s comes neither presses nor fills anything in it',
  async (authMode) => {
    await ask(authMode);
    expect(document.activeElement).toBe(screen.getByRole('heading'));
  },
);

test('one request at a time: a second one is refused and leaves the first alone', async () => {
  const first = await ask();
  expect(await ask()).toEqual(['请先完成当前 Codex 登录窗口中的操作。']);
  expect([first, screen.getAllByRole('dialog').length]).toEqual([[], 1]);
});

test.each([
  ['https://auth.openai.com/codex/device', 1],
  ['https://auth.openai.com.evil.test/codex/device', 0],
  ['https://auth.openai.com/codex/device?next=https://evil.test', 0],
])('a device code is shown with the page %s: %i', async (url, shown) => {
  serveConnector({ '/auth/start': [{ ...pending, url, deviceCode: 'TLVR-2048' }], '/auth/poll': [noConnection] });
  await ask();
  await press('设备验证码');
  await press('获取验证码');
  expect([screen.queryAllByText('TLVR-2048').length, screen.queryAllByRole('link').length]).toEqual([shown, shown]);
});
