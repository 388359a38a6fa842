import { render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { MemoryRouter, useLocation } from 'react-router';
import { beforeEach, expect, test } from 'vitest';
import { serveConnector, serveEvents } from '#web/shared/connector/testConnector.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import AgentsPage from './AgentsPage.tsx';

const list = '/app-api/vizid/app/aiagent/agent/page';
const todo = '/app-api/vizid/app/aiagent/service-order/todo';

beforeEach(() => {
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
  serveEvents();
  serveConnector({ [list]: [{ code: 0, data: { list: [], total: 0 } }], [todo]: [{ code: 0, data: { total: '3' } }] });
});

const Address = () => {
  const { pathname, search, state } = useLocation();
  return <output>{pathname + search + (state ? ' with a notice' : '')}</output>;
};
const openPage = (search: string, notice?: string) =>
  render(
    <MemoryRouter initialEntries={[{ pathname: '/agents', search, state: notice ? { notice } : null }]}>
      <AgentsPage />
      <Address />
    </MemoryRouter>,
  );
const chosen = () => screen.getAllByRole('tab', { selected: true }).map(({ textContent }) => textContent);
const address = () => document.querySelector('output')?.textContent;

test.each([
  ['?view=listings', '我的智能体 自有智能体'],
  ['?view=mine&source=elsewhere', '我的智能体 自有智能体'],
  ['?view=mine&source=tools', '我的智能体 本机连接与接入工具'],
  ['?view=orders&source=tools', '服务订单3'],
])('%s shows %s', async (search, tabs) => {
  openPage(search);
  await screen.findByRole('tab', { name: '服务订单3' });
  expect(chosen().join(' ')).toBe(tabs);
});

test('what the page before has to say is said once, until another tab is opened', async () => {
  openPage('?view=mine&source=local', '服务已提交上架审核');
  await screen.findByText('服务已提交上架审核');
  await waitFor(() => expect(address()).toBe('/agents?view=mine&source=local'));
  await userEvent.click(screen.getByRole('tab', { name: '本机连接与接入工具' }));
  expect(address()).toBe('/agents?view=mine&source=tools');
  await userEvent.keyboard('{Home}');
  expect([address(), screen.queryByText('服务已提交上架审核')]).toEqual(['/agents?view=mine&source=local', null]);
});
