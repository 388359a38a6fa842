import { act, cleanup, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { MemoryRouter, useLocation } from 'react-router';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { serveConnector, serveEvents } from '#web/shared/connector/testConnector.ts';
import { onToast } from '#web/shared/feedback/toasts.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json } from '#web/testService.ts';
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

test('the number of orders that wait follows them while their page stands open', async () => {
  serveConnector({ [list]: [{ code: 0, data: { list: [], total: 0 } }], [todo]: [3, 4].map((total) => ({ code: 0, data: { total } })) });
  openPage('?view=mine');
  await screen.findByRole('tab', { name: '服务订单3' });
  act(() => void window.dispatchEvent(new Event('focus')));
  await screen.findByRole('tab', { name: '服务订单4' });
});

test('what was pressed is carried out though the page is left, and its user hears what became of it', async () => {
  const agent = { id: '11', displayName: '写手', agentStatus: 1, listingId: '5', listingReviewStatus: 2, listingState: 'listed' };
  let answer = (_response: Response) => {};
  const held = new Promise<Response>((arrive) => {
    answer = arrive;
  });
  serveConnector({
    [list]: [{ code: 0, data: { list: [agent], total: 1 } }],
    [todo]: [{ code: 0, data: {} }],
    '/app-api/vizid/app/aiagent/listing/5/delist': [() => held],
  });
  const told: string[] = [];
  onTestFinished(onToast(({ message }) => void told.push(message)));
  // It stands in a menu, which only a browser can open.
  const findDelisting = () => screen.findByRole('button', { name: '下架：写手', hidden: true });
  openPage('?view=mine&source=local');
  await userEvent.click(await findDelisting());
  cleanup();
  // Whoever comes back finds it still at work.
  openPage('?view=mine&source=local');
  expect(await findDelisting()).toHaveProperty('disabled', true);
  cleanup();
  answer(json({ code: 0 }));
  await waitFor(() => expect(told).toEqual(['已下架，已有服务订单不受影响。']));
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
