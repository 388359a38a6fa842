import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { BrowserRouter } from 'react-router';
import { beforeEach, expect, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { TaskMarketPage } from './TaskMarketPage.tsx';

const signIn = (userId: string) => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId });
beforeEach(() => signIn('7'));

type Answer = (call: Call) => object | Promise<object>;

const tasks = (...titles: string[]) => ({ list: titles.map((title, index) => ({ taskId: index + 1, title, publisherUserId: 7 })) });
const categories = [{ categoryCode: 'design', categoryName: '设计' }];

/** Opens the page on a service whose lists and categories are answered as given. */
async function open(address: string, list: Answer, categoryList: Answer = () => categories) {
  history.replaceState(null, '', address);
  const calls = serve(async (call) => json({ code: 0, data: await (call.path.endsWith('/list-enabled') ? categoryList : list)(call) }));
  const onPreview = vi.fn();
  await act(async () =>
    render(
      <BrowserRouter>
        <TaskMarketPage onPreview={onPreview} />
      </BrowserRouter>,
    ),
  );
  const asked = () => {
    const lists = calls.filter(({ path }) => path.endsWith('/page'));
    return lists.map(({ path, query }) => {
      query.delete('clientType');
      query.delete('pageSize');
      return `${path.split('/').at(-2)}?${decodeURIComponent(query.toString())}`;
    });
  };
  return { onPreview, asked };
}

const press = (name: string) => act(async () => (screen.queryByLabelText(name) ?? screen.getByText(name, { selector: 'button' })).click());
const field = () => screen.getByLabelText<HTMLInputElement>(/^搜索/);
const type = (value: string) => fireEvent.change(field(), { target: { value } });
const titles = () => screen.queryAllByRole('article').map((card) => within(card).getByRole('heading').textContent);

test('only what is submitted is searched, and every change but that of the page leads to the first page', async () => {
  const { asked } = await open('/tasks', () => ({ ...tasks('文案'), total: 13 }));
  await press('2');
  type(' 小程序 ');
  await act(async () => fireEvent.submit(field()));
  expect(screen.getByText('搜索结果 · 13 条')).toBeTruthy();
  await press('筛选');
  await press('设计');
  await press('3');
  await press('报酬最高');
  await press('清空搜索');
  await press('重置');
  expect(asked()).toEqual([
    'task?pageNo=1&sort=newest',
    'task?pageNo=2&sort=newest',
    'task?pageNo=1&keyword=小程序&sort=newest',
    'task?pageNo=1&keyword=小程序&sort=newest&categoryCode=design',
    'task?pageNo=3&keyword=小程序&sort=newest&categoryCode=design',
    'task?pageNo=1&keyword=小程序&sort=reward_desc&categoryCode=design',
    'task?pageNo=1&sort=reward_desc&categoryCode=design',
    'task?pageNo=1&sort=newest',
  ]);
});

test('each tab has its address and begins anew, also by the back button', async () => {
  const { asked } = await open('/tasks?view=elsewhere&from=chat', () => ({ list: [] }));
  type('设计');
  await act(async () => fireEvent.submit(field()));
  await press('我承接的');
  expect([location.search, field().value]).toEqual(['?view=undertaken&from=chat', '']);
  await act(
    () =>
      new Promise((arrived) => {
        window.addEventListener('popstate', arrived, { once: true });
        history.back();
      }),
  );
  expect(field().value).toBe('');
  expect(asked()).toEqual([
    'task?pageNo=1&sort=newest',
    'task?pageNo=1&keyword=设计&sort=newest',
    'undertaken?pageNo=1',
    'task?pageNo=1&sort=newest',
  ]);
});

test('a reload keeps what the list was asked for', async () => {
  const list = () => ({ ...tasks('文案'), total: 13 });
  await open('/tasks', list);
  await press('筛选');
  await press('设计');
  await press('2');
  fireEvent(window, new PageTransitionEvent('pagehide', { persisted: true }));
  cleanup();
  const { asked } = await open('/tasks', list);
  expect(asked()).toEqual(['task?pageNo=2&sort=newest&categoryCode=design']);
});

test('a list on its way or failed shows neither cards nor that there are none', async () => {
  const answers: (() => void)[] = [];
  await open(
    '/tasks',
    () =>
      new Promise((answer, fail) =>
        answers.push(
          () => fail(new TypeError('lost')),
          () => answer(tasks('文案')),
        ),
      ),
  );
  const shown = () => [
    screen.queryByText('正在读取…')?.textContent,
    screen.queryByRole('alert')?.textContent,
    titles().length,
    screen.queryByText(/^共/),
  ];
  expect(shown()).toEqual(['正在读取…', undefined, 0, null]);
  await act(async () => answers[0]?.());
  expect(shown()).toEqual([undefined, '网络连接失败，请检查网络后重试重试', 0, null]);
  await press('重试');
  await act(async () => answers[3]?.());
  expect(titles()).toEqual(['文案']);
});

test('another account sees its own list, in the place where the last one was', async () => {
  let categoryList = categories;
  const { asked } = await open(
    '/tasks',
    ({ query }) =>
      localStorage.getItem('telvaro_user_id') === '7'
        ? { ...tasks('甲'), total: 13 }
        : { ...tasks(...(query.get('pageNo') === '1' ? ['乙'] : [])), total: 1 },
    () => categoryList,
  );
  await press('筛选');
  await press('设计');
  await press('3');
  type('还没查的词');
  categoryList = [];
  act(() => signIn('8'));
  expect(titles()).toEqual([]);
  await vi.waitFor(() => expect(titles()).toEqual(['乙']), 4_000);
  // The category and the third page are gone with the first account.
  expect([field().value, asked().at(-1)]).toEqual(['还没查的词', 'task?pageNo=1&sort=newest']);
});

test.each([
  ['/tasks', '现在没有可接的任务'],
  ['/tasks?view=mine', '还没有发布的任务'],
])('nobody is told of filters that they have not set: %s', async (address, title) => {
  await open(address, () => ({ list: [] }));
  const heading = () => screen.getByRole('heading').textContent;
  expect(heading()).toBe(title);
  type('设计');
  await act(async () => fireEvent.submit(field()));
  expect(heading()).toBe('没有找到匹配的任务');
});

test('nothing taken on yet is told apart from nothing found', async () => {
  await open('/tasks?view=undertaken', () => ({ list: [], counts: { all: 3, progress: 3, review: 0, done: -1 } }));
  expect(screen.getByRole('heading').textContent).toBe('还没有承接的任务');
  await press('筛选');
  expect(
    within(screen.getByRole('group'))
      .getAllByRole('button')
      .map((chip) => chip.textContent),
  ).toEqual(['全部 3', '待交付 3', '待验收', '已结束']);
  await press('待验收');
  expect(screen.getByRole('heading').textContent).toBe('没有找到匹配的任务');
  await press('重置筛选');
  await press('返回任务市场');
  expect(screen.getByRole('tab', { selected: true }).textContent).toBe('任务市场');
});

test('a publisher’s own task leads to its escrow and to nobody to talk with', async () => {
  const row = { taskId: 5, taskMode: 'market', workflowState: 'pending_escrow', publishReviewStatus: 2, reviewVerified: 1 };
  await open('/tasks?view=mine', () => ({ list: [row] }));
  const card = screen.getByRole('article');
  expect(card.textContent).toContain('发布方审核通过 · 待托管');
  expect(
    within(card)
      .getAllByRole('button')
      .map((button) => button.textContent),
  ).toEqual(['', '去托管']);
  await press('去托管');
  expect(location.pathname).toBe('/tasks/5');
});

test('what waits for the publisher is said on its card, and nobody is offered their own task', async () => {
  const waiting = {
    taskId: 5,
    workflowState: 'in_progress',
    statusText: '1 个节点待验收',
    nextAction: '去验收',
    deadlineText: '2027-01-05 11:27:00',
  };
  await open('/tasks?view=mine', () => ({ list: [waiting] }));
  const card = screen.getByRole('article');
  expect(card.textContent).toContain('1 个节点待验收自动验收 2027-01-05\u00a011:27');
  within(card).getByRole('button', { name: '去验收' });
  cleanup();

  await open('/tasks', () => ({ list: [{ taskId: 5, publisherUserId: 7 }] }));
  within(screen.getByRole('article')).getByRole('button', { name: '查看任务' });
  expect(screen.queryByText('沟通')).toBeNull();
});

test('whoever asks for a publisher sees that the way there is being looked for', async () => {
  await open('/tasks', ({ path }) =>
    path.endsWith('/im/friends') ? new Promise(() => undefined) : { list: [{ taskId: 5, publisherUserId: 8 }] },
  );
  await press('沟通');
  await screen.findByText('正在打开会话…');
});

test('the page tells once why a publisher cannot be reached, when the dialog has made room for it', async () => {
  const { onPreview } = await open('/tasks', ({ path }) => {
    if (path.endsWith('/im/friends')) throw new TypeError('lost');
    return { list: [{ taskId: 5, publisherUserId: 9 }] };
  });
  await press('查看用户用户的资料');
  const dialog = screen.getByRole('dialog', { name: '用户资料' });
  const communicate = within(dialog).getByRole('button', { name: '沟通' });
  act(() => communicate.click());
  await act(async () => communicate.click());
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  const told = ['错误：网络连接失败，请检查网络后重试'];
  expect(onPreview.mock.calls).toEqual([told]);

  // The second click of a double click may come after the first has failed.
  const onCard = screen.getByRole('button', { name: /沟通$/ });
  fireEvent.click(onCard, { detail: 1 });
  await vi.waitFor(() => expect(onPreview.mock.calls).toEqual([told, told]));
  await vi.waitFor(() => expect(screen.queryByText('正在打开会话…')).toBeNull());
  fireEvent.click(onCard, { detail: 2 });
  expect(screen.queryByText('正在打开会话…')).toBeNull();
});

test('nobody is offered a talk with themselves', async () => {
  await open('/tasks', () => tasks('文案'));
  await press('查看用户用户的资料');
  expect(within(screen.getByRole('dialog')).queryByRole('button', { name: '沟通' })).toBeNull();
});
