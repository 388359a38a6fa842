import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { act, render, screen, waitFor } from '@testing-library/react';
import { MemoryRouter, useLocation } from 'react-router';
import { beforeEach, expect, test, vi } from 'vitest';
import { AuthProvider } from '#web/features/auth/AuthProvider.tsx';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { AppRoutes, openRoutes } from './AppRoutes.tsx';
import { routeTable } from './routeTable.tsx';

beforeEach(() => {
  vi.spyOn(httpClient, 'get').mockResolvedValue({ nickname: '林沐' });
});

const signIn = (userId: string) => saveSignInSession({ accessToken: `a-${userId}`, refreshToken: `r-${userId}`, userId });

const Address = () => {
  const { pathname, search, state } = useLocation();
  return <output>{pathname + search + (state?.from ? ` then ${state.from}` : '')}</output>;
};

function open(address: string) {
  render(
    <MemoryRouter initialEntries={[address]}>
      <AuthProvider>
        <AppRoutes />
        <Address />
      </AuthProvider>
    </MemoryRouter>,
  );
}

const address = () => document.querySelector('output')?.textContent;
const headings = () => [...document.querySelectorAll('h1, h2')].map((heading) => heading.textContent);

test.each([
  ['/', '/messages', '工作台'],
  ['/tasks/12/', '/tasks/12/', '任务履约'],
  ['/tasks/publish', '/tasks/publish', '发布任务'],
  ['/tasks/publish/form?x=2', '/tasks/publish/regular?x=2', '发布任务'],
  ['/tasks/detail?id=42&tab=log', '/tasks/42?tab=log', '任务履约'],
  ['/tasks?view=invitations', '/messages?section=contacts&contactView=projects&contactsReturn=tasks', '工作台'],
  ['/wallet/', '/profile/wallet', '钱包'],
  ['/capabilities/publish', '/capabilities/publish/chat', '发布能力卡'],
  ['/agents/orders', '/agents?view=orders', '智能市场'],
  ['/agents/services/test', '/agents/services/test', '智能体服务'],
  ['/agents/connections/new', '/agents/connections/new', '智能体连接'],
  ['/community/publish/chat?x=1', '/community/publish?x=1&mode=ai', '发布社区帖子'],
  ['/community/publish/form?mode=ai', '/community/publish', '发布社区帖子'],
  ['/health', '/health/assessment', '健康自评'],
  ['/me', '/me', '个人中心'],
  ['/billing', '/billing', '套餐与积分'],
  ['/billing/plans/3', '/billing/plans/3', '套餐与积分'],
  ['/tasks/publish/workflow', '/tasks/publish/workflow', '协作任务'],
  ['/no/such/page', '/no/such/page', '页面不存在'],
])('%s opens %s, titled %s', async (given, opened, title) => {
  signIn('1');
  open(given);
  await waitFor(() => expect(headings()).toContain(title));
  expect(address()).toBe(opened);
});

test.each([
  ['/', '/login then /messages'],
  ['/no/such/page', '/login then /no/such/page'],
  ['/tasks/12?tab=log', '/login then /tasks/12?tab=log'],
  ['/capabilities?view=market', '/capabilities?view=market'],
  ['/capabilities?q=a&view=mine', '/login then /capabilities?q=a&view=mine'],
  ['/capabilities/12', '/capabilities/12'],
  ['/capabilities/12a', '/login then /capabilities/12a'],
  ['/capabilities/12/appointment', '/login then /capabilities/12/appointment'],
  ['/register', '/register'],
])('a visitor who opens %s sees %s', async (given, opened) => {
  open(given);
  await waitFor(() => expect(address()).toBe(opened));
});

test('nothing is shown, and nobody is sent away, until it is known who is signed in', () => {
  vi.spyOn(httpClient, 'get').mockReturnValue(new Promise(() => undefined));
  signIn('1');
  open('/capabilities/12');
  expect(document.querySelector('main')?.textContent).toBe('加载中…');
  expect(address()).toBe('/capabilities/12');
});

test.each([
  ['the same user returns to the page', '1', '/me/invite'],
  ['another user begins anew', '2', '/messages'],
])('after the end of a sign-in, which the user is told of, %s', async (_name, next, path) => {
  signIn('1');
  open('/me/invite');
  await waitFor(() => expect(headings()).toContain('邀请与奖励'));
  act(() => localStorage.clear());
  act(() => void window.dispatchEvent(new StorageEvent('storage')));
  expect(address()).toBe('/login then /me/invite');
  expect(screen.getByText('登录已过期，请重新登录').className).toContain('is-warning');
  act(() => signIn(next));
  await waitFor(() => expect(address()).toBe(path));
});

test('whoever comes after somebody else is not asked for the team account of that one', async () => {
  signIn('1');
  open('/billing?view=team&accountId=512');
  const asked = () => vi.mocked(httpClient.get).mock.calls.filter(([path]) => path.endsWith('/billing/home'));
  await waitFor(() => expect(asked()).toHaveLength(1));
  act(() => signIn('2'));
  await waitFor(() => expect(address()).toBe('/billing?view=team'));
  await waitFor(() => expect(asked()).toHaveLength(2));
  expect(asked().map(([, options]) => options?.params?.accountId)).toEqual(['512', undefined]);
});

test('each address that the client leads to has a page', () => {
  const root = join(import.meta.dirname, '..');
  const sources = readdirSync(root, { recursive: true, encoding: 'utf8' })
    // What a REST object names are addresses of the service.
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.|Api\.ts$/.test(file))
    .map((file) => ({ file, source: readFileSync(join(root, file), 'utf8') }));
  const routes = [...openRoutes, ...routeTable].flatMap(({ path = '*' }) => (path === '*' ? [] : [path]));
  const parts = new Set(routes.map((route) => route.split('/')[1]));
  const addresses = sources
    .flatMap(({ file, source }) =>
      [...source.matchAll(/(\b(?:to|list|backTo)(?:=\{?|: )|(?:navigate|goTo)\()?(['"`])(\/[a-z].*?[^/])\2/g)].map(
        ([, link, , address = '']) => ({ file, link, address: address.replace(/\/\$\{[^}]*\}/g, '/:any').replace(/(\$\{|[?#]).*/, '') }),
      ),
    )
    .filter(({ link, address }) => link || parts.has(address.split('/')[1]));
  const leadsTo = (address: string) => (route: string) => {
    const [given, known] = [address.split('/'), route.split('/')];
    const isFree = (segment = '') => segment.startsWith(':');
    const isSame = known.every((segment, at) => segment === '*' || segment === given[at] || isFree(segment) || isFree(given[at]));
    return isSame && (given.length === known.length || known.at(-1) === '*');
  };
  expect(addresses.length).toBeGreaterThan(100);
  const lost = addresses.filter(({ address }) => !routes.some(leadsTo(address)));
  expect(lost.map(({ file, address }) => `${address} in ${file}`)).toEqual([]);
});
