import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, test, vi } from 'vitest';
import { refusal, serveConnector } from '#web/shared/connector/testConnector.ts';
import { requestNetworkSettings } from '#web/shared/connector/userRequests.ts';
import { CodexNetworkDialog } from './CodexNetworkDialog.tsx';

const address = 'http://linmu:secret@127.0.0.1:7890';
const settings = { mode: 'manual', proxyUrl: address, compatible: true };
const current = {
  settings,
  runtime: { version: '0.44.0' },
  lastExecution: { classification: 'CODEX_PROXY_ERROR', exitCode: 1, eventCount: 3 },
};
const checked = {
  ...current,
  source: '指定代理',
  proxy: address,
  warning: `代理 ${address} 很慢`,
  checks: [{ name: '模型服务', reachable: false, detail: '代理没有响应' }],
};

async function open(answers: Parameters<typeof serveConnector>[0], retry = true) {
  const calls = serveConnector({ '/network/get': [current], '/network/check': [checked], ...answers });
  const ends: string[] = [];
  requestNetworkSettings(new AbortController().signal, retry).then(
    () => ends.push('saved'),
    (failure) => ends.push(failure.message),
  );
  await screen.findByRole('dialog');
  await waitFor(() => expect(screen.queryByText('正在检测网络，请稍候…')).toBeNull());
  return { ends, sent: (path: string) => calls.filter((call) => call.path === path).map(({ body }) => JSON.parse(body)) };
}
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

beforeEach(() => {
  render(
    <MemoryRouter>
      <CodexNetworkDialog />
    </MemoryRouter>,
  );
});

test('the login of a proxy reaches the connector, but neither the screen nor the clipboard', async () => {
  const writeText = vi.fn(async (_: string) => undefined);
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  const { ends, sent } = await open({ '/network/save': [current] });
  const dialog = screen.getByRole('dialog');
  expect(dialog.textContent).toContain('当前路径：指定代理（http://***@127.0.0.1:7890）代理 http://***@127.0.0.1:7890 很慢');
  press('复制检测结果');
  await screen.findByText('检测结果已复制，不含登录凭据。');
  expect(JSON.parse(writeText.mock.calls[0]?.[0] ?? '')).toMatchObject({ clientVersion: '0.1.24', runtime: current.runtime });
  expect(dialog.innerHTML + writeText.mock.calls).not.toMatch(/linmu|secret/);

  fireEvent.change(screen.getByLabelText(/本机代理地址/), { target: { value: 'http://***@127.0.0.1:7891' } });
  press('保存并重试连接');
  await waitFor(() => expect(ends).toEqual(['saved']));
  expect(sent('/network/check')).toEqual([settings]);
  expect(sent('/network/save')).toEqual([{ ...settings, proxyUrl: address.replace('7890', '7891') }]);
  vi.unstubAllGlobals();
});

test('another way there is checked anew, and a failed save keeps the dialog and what was chosen', async () => {
  const { ends, sent } = await open({ '/network/save': [refusal({ error: '设置文件被占用' })] }, false);
  fireEvent.change(screen.getByLabelText('连接方式'), { target: { value: 'direct' } });
  expect(screen.queryByText(/当前路径/)).toBeNull();
  press('重新检测');
  await screen.findByText(/当前路径/);
  expect(sent('/network/check').at(-1)).toEqual({ ...settings, mode: 'direct' });

  fireEvent.change(screen.getByLabelText('连接方式'), { target: { value: 'manual' } });
  press('重新检测');
  await screen.findByText(/当前路径/);
  fireEvent.change(screen.getByLabelText(/本机代理地址/), { target: { value: ' ' } });
  expect(screen.queryByText(/当前路径/)).toBeNull();
  press('保存设置');
  await screen.findByText('请填写本机代理地址。');
  expect(sent('/network/save')).toEqual([]);

  fireEvent.change(screen.getByLabelText('连接方式'), { target: { value: 'direct' } });
  press('保存设置');
  await screen.findByText('设置文件被占用');
  expect([ends, screen.getByLabelText<HTMLSelectElement>('连接方式').value]).toEqual([[], 'direct']);
  press('取消');
  await waitFor(() => expect(ends).toEqual(['模型连接未完成，可通过“网络设置”继续检查代理和网络。']));
});

test('settings that could not be read at first are not overwritten by a form that nobody has filled in', async () => {
  const { ends, sent } = await open({ '/network/get': [refusal({}), current], '/network/save': [current] });
  expect(screen.getByRole('alert').textContent).toBe('本机网络检测失败，请重新检测。');
  press('保存并重试连接');
  await waitFor(() => expect(ends).toEqual(['saved']));
  expect(sent('/network/save')).toEqual([settings]);
});

test.each([
  [current.lastExecution, '上次执行：代理连接失败；退出码 1，执行事件 3 条。'],
  [{ classification: 'NEW_CODE' }, '上次执行：执行未完成；退出码 未知，执行事件 0 条。'],
])('the last execution %j reads: %s', async (lastExecution, text) => {
  await open({ '/network/check': [{ ...checked, lastExecution }] });
  expect(screen.getByRole('dialog').textContent).toContain(text);
});

test('who is typing when the dialog comes presses none of its buttons', async () => {
  await open({});
  expect(document.activeElement).toBe(screen.getByRole('heading'));
});

test('a connector without network settings says what to do', async () => {
  await open({ '/network/get': [() => new Response('not found', { status: 404 })] });
  expect(screen.getByRole('alert').textContent).toBe('当前连接器不支持网络设置，请安装新版Telvaro客户端。');
  await act(async () => press('取消'));
  expect(screen.queryByRole('dialog')).toBeNull();
});
