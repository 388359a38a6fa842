import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { keptText } from '#web/shared/commands/useKeptText.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { onToast } from '#web/shared/feedback/toasts.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { tryLookAlikes } from '#web/testLookAlikes.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { type NodePush, type NodePushDetail, nodePushApi } from './nodePushApi.ts';
import { createPushController, reasonOf } from './pushController.ts';

const row = { id: '31', nodeId: '501', nodeTitle: '文字校对', requiredCapabilityTags: '校对，文案,翻译、录音;剪辑；字幕, ,排版' };

/** The platform has offered one node. `answer` says what happens to the user's own answers to it. */
async function offerNode(answer: (call: Call, carryOut: (status?: string) => void) => Response) {
  let pushStatus = 'viewed';
  const calls = serve((call) => {
    if (call.method === 'POST')
      return answer(call, (status = call.path.includes('/accept') ? 'accepted' : 'rejected') => (pushStatus = status));
    if (call.path.includes('/push/')) return json({ code: 0, data: { actions: { canAccept: false }, taskNodes: [{}, {}] } });
    const isAsked = call.query.get('status')?.split(',').includes(pushStatus);
    return json({ code: 0, data: isAsked ? { list: [{ ...row, pushStatus }], total: 1 } : { list: [], total: 0 } });
  });
  const controller = createPushController();
  await controller.refresh();
  const push = controller.getState().data?.pending.list[0];
  if (!push) throw new Error('There is no push.');
  return { controller, push, answers: () => calls.filter(({ method }) => method === 'POST') };
}
const idOf = ({ headers }: Call) => headers.get('X-Request-Id');

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

test('a node that is no longer offered goes from the list once it is refused, and whoever has left hears why', async () => {
  const told = vi.fn();
  onTestFinished(onToast(told));
  const { controller, push } = await offerNode((_call, carryOut) => {
    carryOut('expired');
    return json({ code: 409, msg: '推送已过期' });
  });
  await controller.accept(push);
  expect(controller.getState()).toMatchObject({ error: '推送已过期', data: { pending: { list: [] } } });
  expect(told.mock.calls).toMatchObject([[{ message: '推送已过期', tone: 'error' }]]);
});

test('an acceptance whose answer was lost is found in the record; one that did not arrive goes out again under its id', async () => {
  const fates = ['lost', 'done'];
  const { controller, push, answers } = await offerNode((_call, carryOut) => {
    if (fates.shift() === 'done') carryOut();
    return json({ code: 500, msg: '系统异常' });
  });
  await controller.accept(push);
  expect(controller.getState()).toMatchObject({ error: '结果尚未确认，请稍后刷新核对；再次操作不会重复生效。', notice: '', busyIds: [] });
  await controller.accept(push);
  const [first, second] = answers().map(idOf);
  expect([second, controller.getState().notice, controller.getState().error]).toEqual([first, '已接受推送，「文字校对」已归到你名下', '']);
});

test('nobody takes a node whose publisher has changed it since they have read it, before they have read it again', async () => {
  const node = { ...row, allocatedAmount: 300 };
  const calls = serve(({ method, query }) => {
    const isOffered = method === 'GET' && query.get('status') === 'pending,viewed';
    return json({ code: 0, data: method === 'POST' ? { nodeId: '501' } : { list: isOffered ? [{ ...node }] : [], total: 0 } });
  });
  const controller = createPushController();
  const shown = () => controller.getState().data?.pending.list[0] as NodePush;
  const accepted = () => calls.filter(({ method }) => method === 'POST').length;
  await controller.refresh();
  node.allocatedAmount = 200;
  await controller.accept(shown());
  expect([accepted(), controller.getState().error]).toEqual([0, expect.stringContaining('请重新阅读后再决定')]);
  expect(shown().allocatedAmount).toBe(200);
  await controller.accept(shown());
  expect([accepted(), controller.getState().error]).toEqual([1, '']);
});

test('a node is taken once the service says so, though many others that were taken stand before it', async () => {
  const { controller, push } = await offerNode((_call, carryOut) => {
    carryOut('on a further page');
    return json({ code: 0, data: { nodeId: '501' } });
  });
  await controller.accept(push);
  expect(controller.getState()).toMatchObject({ error: '', notice: '已接受推送，「文字校对」已归到你名下' });
});

test('a node is not taken where the answer does not name it', async () => {
  const { controller, push } = await offerNode(() => json({ code: 0 }));
  await controller.accept(push);
  expect(controller.getState()).toMatchObject({ error: expect.stringContaining('结果尚未确认'), notice: '' });
});

test.each([
  [true, 2, '已接受推送，「文字校对」已归到你名下'],
  [false, 1, ''],
])('a user who has worked long today is asked first: %s', async (isWilling, sent, notice) => {
  vi.spyOn(businessDialog, 'confirm').mockResolvedValue(isWilling);
  const { controller, push, answers } = await offerNode((call, carryOut) => {
    if (call.query.get('workloadAck') !== 'true') return json({ code: 428, msg: '今天已工作 9 小时' });
    carryOut();
    return json({ code: 0, data: { nodeId: '501' } });
  });
  await controller.accept(push);
  expect(businessDialog.confirm).toHaveBeenCalledWith('今天已工作 9 小时\n确认仍要继续接取吗？');
  expect([new Set(answers().map(idOf)).size, controller.getState().notice, controller.getState().error]).toEqual([sent, notice, '']);
});

test('a refusal is told as the service words it, and a reason of blanks is none', async () => {
  const { controller, push, answers } = await offerNode(() => json({ code: 409, msg: '节点已被领走' }));
  await controller.reject(push, '  ');
  expect([answers().map(({ body }) => JSON.parse(body)), controller.getState().error]).toEqual([[{}], '节点已被领走']);
  await controller.toggleDetail(push);
  expect(controller.getState().detail).toMatchObject({ pushId: '31', isClosed: true, nodeCount: 2 });
  expect(push.tags).toEqual(['校对', '文案', '翻译', '录音', '剪辑', '字幕']);
});

test('what is done with one push leaves the others free', async () => {
  const { controller, push } = await offerNode((_call, carryOut) => {
    carryOut();
    return json({ code: 0, data: {} });
  });
  const accepting = controller.accept(push);
  const looking = controller.toggleDetail({ ...push, id: '32' });
  expect(controller.getState().busyIds).toEqual(['31', '32']);
  await Promise.all([accepting, looking]);
  expect(controller.getState().busyIds).toEqual([]);
});

test('the details that were asked for last stay open, though others arrive or are settled later', async () => {
  const { controller, push } = await offerNode((_call, carryOut) => {
    carryOut();
    return json({ code: 0, data: {} });
  });
  const other = { ...push, id: '32' };
  const details = new Map<string, (detail: NodePushDetail) => void>();
  vi.spyOn(nodePushApi, 'getPushDetail').mockImplementation((id) => new Promise((answer) => details.set(id, answer)));
  const looking = [controller.toggleDetail(push), controller.toggleDetail(other)];
  for (const id of [other.id, push.id]) details.get(id)?.({ statusLabel: '', isClosed: false, nodeCount: 1 });
  await Promise.all(looking);
  expect(controller.getState().detail?.pushId).toBe(other.id);
  await controller.accept(push);
  expect(controller.getState().detail?.pushId).toBe(other.id);
});

test.each([
  { name: 'accept', pushStatus: 'accepted', rejectReason: undefined },
  { name: 'reject', pushStatus: 'rejected', rejectReason: '这周排满了' },
] as const)('$name: another answer than the one that was lost is not taken for it', ({ name, pushStatus, rejectReason }) =>
  tryLookAlikes({
    made: { ...row, pushStatus, rejectReason },
    others: [{ ...row, id: '32', pushStatus, rejectReason }],
    isSingle: true,
    answer(answered, { query }) {
      const list = [answered ?? { ...row, pushStatus: 'viewed' }].filter((push) =>
        query.get('status')?.split(',').includes(push.pushStatus),
      );
      return { list, total: list.length };
    },
    async write() {
      const controller = createPushController();
      await controller.refresh();
      const [push] = controller.getState().data?.pending.list ?? [];
      if (push) await controller[name](push, rejectReason ?? '');
      return controller.getState().error === '';
    },
  }),
);

test('of two reasons that were written in two windows, the one that came too late is not called sent', async () => {
  const { controller, push } = await offerNode((_call, carryOut) => {
    carryOut();
    return json({ code: 409, msg: '推送已经失效' });
  });
  keptText(reasonOf(push.id)).write('这周排满了');
  await controller.reject(push, '这周排满了');
  expect(controller.getState()).toMatchObject({ error: '推送已经失效', notice: '' });
  expect(keptText(reasonOf(push.id)).read()).toBe('这周排满了');
});
