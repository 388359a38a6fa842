import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { Link, MemoryRouter, Route, Routes } from 'react-router';
import { expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { AgentConfiguration } from './AgentConfiguration.tsx';

test('an agent is not changed while it is read again, and whoever leaves meanwhile is not called back', async () => {
  saveSignInSession({ accessToken: 'token', refreshToken: 'refresh', userId: '5' });
  const agent = {
    id: '7',
    revision: 3,
    agentCode: 'document-helper',
    displayName: '资料助手',
    codexModel: 'gpt-5-codex',
    sandboxMode: 'read-only',
    declaredAuthMode: 'chatgpt',
    reasoningEffort: 'medium',
    agentStatus: 1,
    ownerUserId: '5',
  };
  let reading = Promise.resolve();
  serve(async ({ method, body }) => {
    await reading;
    if (method === 'GET') return json({ code: 0, data: agent });
    Object.assign(agent, JSON.parse(body), { revision: 5 });
    throw new TypeError('Failed to fetch');
  });
  render(
    <MemoryRouter initialEntries={['/agents/configure']}>
      <Link to="/messages">消息</Link>
      <Routes>
        <Route path="/agents/configure" element={<AgentConfiguration agentId="7" />} />
        <Route path="/messages" element="会话" />
        <Route path="/agents" element="我的智能体" />
      </Routes>
    </MemoryRouter>,
  );
  const name = await screen.findByDisplayValue('资料助手');
  await waitFor(() => expect(name.matches(':disabled')).toBe(false));
  fireEvent.change(name, { target: { value: '资料管家' } });
  fireEvent.click(screen.getByRole('button', { name: '保存配置' }));
  const readAgain = await screen.findByRole('button', { name: '重新读取确认' });
  await waitFor(() => expect(readAgain.matches(':disabled')).toBe(false));

  let answer = () => {};
  reading = new Promise((resolve) => (answer = resolve));
  fireEvent.click(readAgain);
  await waitFor(() => expect(name.matches(':disabled')).toBe(true));
  fireEvent.click(screen.getByRole('link', { name: '消息' }));
  answer();
  // What was written is forgotten once it is seen to be saved.
  await waitFor(() => expect(JSON.stringify(sessionStorage)).not.toContain('资料管家'));
  expect(screen.queryByText('会话')).not.toBeNull();
});
