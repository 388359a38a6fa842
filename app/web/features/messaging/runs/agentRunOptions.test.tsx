import { act, render, renderHook, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { noConnection, refusal, serveConnector } from '#web/shared/connector/testConnector.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { AgentWorkingDirectory, useAgentPreferences } from './agentRunOptions.tsx';

beforeEach(() => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' }));
afterEach(() => void vi.useRealTimers());

const health = { service: 'telvaro-local-connector', version: 12, capabilities: ['directory-picker'] };
const key = 'telvaro:private-agent-preferences:v2:7:8';

const use = (agentId: string, conversationId = '8') => renderHook(() => useAgentPreferences('7', conversationId, agentId, 'high')).result;

test('what was chosen for one agent holds for all in the conversation, also what an older version kept', async () => {
  vi.useFakeTimers();
  const calls = serveConnector({ '/local/workspaces': [{}] });
  localStorage.setItem('telvaro:private-agent-preferences:v1:7:8:5', '{"workingDirectory":"/work","effort":"max"}');
  const preferences = use('5');
  expect(preferences.current).toMatchObject({ workingDirectory: '/work', permission: '', effort: 'high' });
  act(() => preferences.current.setPermission('read-only'));
  for (const directory of ['/code/', '/code/a']) act(() => preferences.current.setWorkingDirectory(directory));
  await vi.runAllTimersAsync();
  expect(use('6', '9').current).toMatchObject({ workingDirectory: '', permission: '' });
  await vi.runAllTimersAsync();
  expect(calls.map(({ body }) => body)).toEqual(['{"userId":"7","workingDirectory":"/code/a"}']);

  expect(use('6').current).toMatchObject({ workingDirectory: '/code/a', permission: 'read-only' });
});

test('a choice holds in its window though the storage is full, and never for another account', () => {
  serveConnector({});
  const preferences = use('5');
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  act(() => preferences.current.setEffort('low'));
  expect(preferences.current.effort).toBe('low');
  vi.restoreAllMocks();
  saveSignInSession({ accessToken: 'b', refreshToken: 'r', userId: '9' });
  act(() => preferences.current.setEffort('xhigh'));
  expect([preferences.current.effort, localStorage.getItem(key)]).toEqual(['low', null]);
});

test.each([
  ['no connector', { '/health': [noConnection] }, '请下载并启动客户端后选择目录，也可手动填写路径。'],
  ['an old connector', { '/health': [{ ...health, capabilities: [] }] }, '请更新并重启客户端后选择目录，也可手动填写路径。'],
  ['a failing connector', { '/health': [refusal({})] }, '请更新并重启客户端后选择目录，也可手动填写路径。'],
  ['a failing dialog', { '/select-directory': [refusal({ error: '无法打开窗口' })] }, '无法打开窗口'],
  ['a folder of the network', { '/select-directory': [{ path: '\\\\nas\\work' }] }, '未获取到有效本机目录，请重新选择或手动填写路径'],
  ['no choice', { '/select-directory': [{ canceled: true }] }, undefined],
  ['a folder', { '/select-directory': [{ path: 'D:\\work' }] }, undefined],
])('choosing a folder with %s', async (name, answers, text) => {
  serveConnector({ '/health': [health], ...answers });
  const onChange = vi.fn();
  const onBusyChange = vi.fn();
  const options = { value: '', onChange, onBusyChange, disabled: false, permission: '', defaultSandboxMode: undefined } as const;
  render(<AgentWorkingDirectory {...options} />);
  expect(screen.getByRole<HTMLInputElement>('textbox').placeholder).toMatch(/^必填（读写权限）/);
  await userEvent.click(screen.getByRole('button', { name: '选择目录' }));
  await waitFor(() => expect(onBusyChange.mock.calls).toEqual([[true], [false]]));
  expect(screen.queryByRole('alert')?.firstChild?.textContent).toBe(text);
  expect(onChange.mock.calls).toEqual(name === 'a folder' ? [['D:\\work']] : []);
});
