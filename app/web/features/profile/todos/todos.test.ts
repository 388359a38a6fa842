import { beforeEach, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { toTodoItem } from './todoApi.ts';
import { createTodoController } from './todoController.ts';

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

const times = { createTime: '2026-12-30T09:08:07', updateTime: '2026-12-31 10:11:12' };

test.each([
  [
    { status: '0', category: 'im_message', dueAt: '2027-01-02T18:00:00', conversationId: 42, ...times },
    { isPending: true, statusText: '待处理', metaText: '来自聊天 · 截止 2027-01-02\u00a018:00 · 创建于 2026-12-30\u00a009:08' },
    '/messages?conversation=42',
  ],
  [{ status: 2, title: ' ', ...times }, { title: '待办事项', statusText: '已撤销', metaText: '处理于 2026-12-31\u00a010:11' }, ''],
  [{ status: 9, conversationId: 'a1', createTime: '昨天' }, { isPending: false, statusText: '待处理', metaText: '处理于 昨天' }, ''],
])('the to-do %j', (row, item, chatLink) => {
  expect(toTodoItem(row)).toMatchObject({ ...item, chatLink });
});

/** The controller on a service with this many things to do, which may lose what it answers to an action. */
async function open(count: number, answer = () => json({ code: 0 })) {
  let ids = Array.from({ length: count }, (_, at) => at + 1);
  const calls = serve(({ method, path, query }) => {
    if (method === 'POST') {
      ids = ids.filter((id) => !path.includes(`/${id}/`));
      return answer();
    }
    const [pageNo, pageSize] = [Number(query.get('pageNo')), Number(query.get('pageSize'))];
    const list = ids.slice((pageNo - 1) * pageSize, pageNo * pageSize).map((id) => ({ id, status: 0 }));
    return json({ code: 0, data: { list, total: ids.length } });
  });
  const controller = createTodoController();
  await controller.refresh();
  return { controller, calls };
}

test('doing the only thing on the last page leads to the page before it', async () => {
  const { controller } = await open(41);
  await controller.open({ scope: 'pending', pageNo: 3 });
  await controller.act('41', 'done');
  expect(controller.getState()).toMatchObject({ outcome: { text: '已完成', isError: false }, data: { pageNo: 2, total: 40 } });
  expect(controller.getState().data?.list).toHaveLength(20);
});

test('an action whose answer was lost is no success, and the list shows what it did', async () => {
  const { controller } = await open(2, () => {
    throw new TypeError('lost');
  });
  await controller.act('1', 'cancel');
  expect(controller.getState()).toMatchObject({
    outcome: { text: '网络连接失败，请检查网络后重试；是否已生效，请以刷新后的列表为准。', isError: true },
    busy: '',
  });
  expect(controller.getState().data?.list.map(({ id }) => id)).toEqual(['2']);
});
