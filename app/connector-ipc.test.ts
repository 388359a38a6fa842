import { expect, test, vi } from 'vitest';
import { answerHostCalls, ensureConnectorForSender } from './connector-ipc.ts';
import { ORIGIN } from './serviceOrigin.ts';
import { createTestHost } from './testHost.ts';
import type { CallSender } from './window-host.ts';

function answerTestCalls() {
  const { host, window, call } = createTestHost();
  const started = { baseUrl: 'http://127.0.0.1:5188', port: 5188, deviceId: '', authToken: 'token', service: 'connector', version: 12 };
  const connector = {
    status: vi.fn(),
    ensure: vi.fn(async () => ({ ...started, reused: false })),
    choose: vi.fn(),
    info: vi.fn(async () => ({ baseUrl: 'http://127.0.0.1:5188', port: 5188, running: true, deviceId: '', machineName: '' })),
    stop: vi.fn(),
    kill: vi.fn(),
  };
  const [setDark, setInCall] = [vi.fn(), vi.fn()];
  answerHostCalls(host, { origin: ORIGIN, connector, window: () => window, setDark, setInCall });
  const sender: CallSender = { window, isMainFrame: true, url: `${ORIGIN}/messages` };
  return { window, connector, setDark, setInCall, sender, call };
}

test('the page of the main window gets its answers', async () => {
  const { window, connector, setDark, sender, call } = answerTestCalls();
  expect(await call('telvaro:ensure-connector', sender)).toEqual({
    ok: true,
    baseUrl: 'http://127.0.0.1:5188',
    port: 5188,
    authToken: 'token',
  });
  expect(connector.ensure).toHaveBeenCalledWith({ interactive: true });
  expect(await call('telvaro:connector-info', sender)).toMatchObject({ ok: true, running: true, machineName: '' });
  await call('telvaro:theme-mode', sender, true);
  expect(setDark).toHaveBeenCalledWith(true);

  expect(await call('telvaro:window-control', sender, 'state')).toBe(false);
  await call('telvaro:window-control', sender, 'maximize-or-restore');
  expect(window.maximize).toHaveBeenCalledOnce();
  window.isMaximized.mockReturnValue(true);
  await call('telvaro:window-control', sender, 'maximize-or-restore');
  expect(window.restore).toHaveBeenCalledOnce();
  await call('telvaro:window-control', sender, 'constructor');
});

test.each<[who: string, change: Partial<CallSender>]>([
  ['another window', { window: undefined }],
  ['a frame in the page', { isMainFrame: false }],
  ['a page of another origin', { url: 'https://elsewhere.example/' }],
  ['a page without an address', { url: '' }],
])('%s moves nothing', async (_who, change) => {
  const { window, connector, setDark, setInCall, sender, call } = answerTestCalls();
  const stranger = { ...sender, ...change };
  const refusal = { ok: false, error: '请在Telvaro客户端主窗口中连接智能体。' };
  expect(await call('telvaro:ensure-connector', stranger)).toEqual(refusal);
  expect(await call('telvaro:choose-codex', stranger)).toEqual(refusal);
  expect(await call('telvaro:connector-info', stranger)).toEqual(refusal);
  await call('telvaro:theme-mode', stranger, true);
  await call('telvaro:in-call', stranger, true);
  expect(await call('telvaro:window-control', stranger, 'close')).toBeUndefined();
  for (const act of [connector.ensure, connector.choose, connector.info, setDark, setInCall, window.close])
    expect(act).not.toHaveBeenCalled();
});

test.each([
  ['nothing, as without a Codex program', async () => undefined, { ok: true }],
  ['a failure with a message', () => Promise.reject(new Error('端口被占用')), { ok: false, error: '端口被占用' }],
  ['a failure without one', () => Promise.reject(new Error()), { ok: false, error: '内置连接器启动失败，请在“我的智能体”中重新检测。' }],
])('a start that gives %s', async (_what, start, expected) => {
  const { window, sender } = answerTestCalls();
  expect(await ensureConnectorForSender(sender, window, start, ORIGIN)).toEqual(expected);
});
