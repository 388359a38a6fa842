import { render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { CloudFdeDirectoryPage } from './CloudFdeDirectoryPage.tsx';

const people = [
  { userId: 11, name: '周以宁', serviceScope: 'Excel 周报', tagsJson: '["流程梳理", 7]', demo: '0' },
  { userId: 12, name: '顾清', tagsJson: 'broken', demo: 1 },
];

function open(address: string) {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  let release = () => {};
  const held = new Promise<void>((resolve) => {
    release = resolve;
  });
  const calls = serve(async ({ method }) => {
    if (method === 'GET') return json({ code: 0, data: { market: people, mine: [], projects: [], clients: [] } });
    await held;
    return json({ code: 0, data: { conversationId: '9007199254740993001' } });
  });
  const routes = ['/cloud-fde', '/messages', '/elsewhere'].map((path) => ({
    path,
    element: path === '/cloud-fde' ? <CloudFdeDirectoryPage /> : path,
  }));
  const router = createMemoryRouter(routes, { initialEntries: [address] });
  render(<RouterProvider router={router} />);
  return { router, release, opened: () => calls.filter(({ method }) => method === 'POST') };
}

test('an address without a view shows the market, which is searched in any letter case', async () => {
  open('/cloud-fde?view=home');
  await screen.findByText('周以宁');
  expect(screen.getByRole('tab', { selected: true }).textContent).toBe('云 FDE 市场');
  expect([screen.getByText('流程梳理'), screen.getByText('演示'), screen.getByRole('button', { name: /^查看演示会话/ })]).toHaveLength(3);
  await userEvent.type(screen.getByRole('searchbox'), ' excel');
  expect([screen.queryByText('顾清'), screen.getByText('2 项').textContent]).toEqual([null, '2 项']);
  await userEvent.type(screen.getByRole('searchbox'), '?');
  await screen.findByText('没有找到匹配内容');
  await userEvent.click(screen.getByRole('tab', { name: '我的 FDE' }));
  await userEvent.click(await screen.findByRole('button', { name: '去云 FDE 市场' }));
  await screen.findByText('顾清');
});

test('a tab that is pressed twice is one step for the way back', async () => {
  const { router } = open('/cloud-fde');
  await userEvent.dblClick(await screen.findByRole('tab', { name: '我的 FDE' }));
  expect(router.state.location.search).toBe('?view=mine');
  await router.navigate(-1);
  expect(router.state.location.search).toBe('');
});

test('a provider is chosen once, and the way leads into the conversation', async () => {
  const { router, release, opened } = open('/cloud-fde');
  await userEvent.dblClick(await screen.findByRole('button', { name: /^选择并沟通/ }));
  expect(screen.getByRole<HTMLButtonElement>('button', { name: /^查看演示会话/ }).disabled).toBe(true);
  release();
  await waitFor(() => expect(router.state.location.search).toBe('?conversationId=9007199254740993001'));
  expect(opened()).toHaveLength(1);
});

test('whoever has gone elsewhere meanwhile stays there', async () => {
  const { router, release } = open('/cloud-fde');
  await userEvent.click(await screen.findByRole('button', { name: /^选择并沟通/ }));
  await router.navigate('/elsewhere');
  await screen.findByText('/elsewhere');
  release();
  await new Promise(setImmediate);
  await new Promise(setImmediate);
  expect(router.state.location.pathname).toBe('/elsewhere');
});
