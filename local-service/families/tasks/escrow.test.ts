import { afterEach, beforeEach, expect, test } from 'vitest';
import { hour } from '#local-service/core/clock.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { type Ask, signIn } from '#local-service/testClient.ts';
import type { Task } from './records.ts';

let service: LocalService;
beforeEach(async () => {
  service = await openLocalService();
});
afterEach(() => service.close());

/** A task of one of the accounts whose reward is still to be paid, and its publisher. */
async function unpaidTask(claimStrategy: Task['claimStrategy'] = 'by_node') {
  const publishers = Object.values(demoUsers);
  const task = service.state.tasks.tasks.find(
    (known) =>
      known.stage === 'pending_escrow' && known.claimStrategy === claimStrategy && publishers.some(({ id }) => id === known.publisherId),
  );
  const publisher = publishers.find(({ id }) => id === task?.publisherId);
  if (!task || !publisher) throw new Error('The demo has no such task.');
  return { task, ask: await signIn(service, publisher) };
}

const create = (ask: Ask, taskId: bigint, requestId?: string) =>
  ask('POST payment/escrow/create', { taskId, payChannel: 'wechat' }, requestId ? { 'X-Request-Id': requestId } : undefined);

test('a reward is paid once, however often its order is asked for, and the task is in the market', async () => {
  const { task, ask } = await unpaidTask();
  const first = await create(ask, task.id, 'create-1');
  expect(await create(ask, task.id, 'create-1')).toEqual(first);
  expect(await create(ask, task.id, 'create-2')).toMatchObject({ code: 409 });
  const orderId = first.data as bigint;
  expect(await ask(`GET payment/order/${orderId}`)).toMatchObject({
    data: { id: orderId, escrowTaskId: task.id, paymentState: 'pending', paySecondsLeft: expect.any(Number) },
  });
  expect(await ask(`GET payment/order/${orderId}/pay-params?tradeType=NATIVE`)).toMatchObject({ data: { orderId, tradeType: 'NATIVE' } });

  service.control.payments.pay(orderId);
  expect(await ask(`GET payment/escrow/task/${task.id}/latest`)).toMatchObject({
    data: { id: orderId, paymentState: 'paid', paymentEvidence: 'wechat_receipt' },
  });
  expect(await ask(`GET task/${task.id}/detail`)).toMatchObject({ data: { workflowState: 'escrow_paid', paymentStatus: 1 } });
  expect(await create(ask, task.id)).toMatchObject({ code: 409 });
});

test('an order that nobody can pay any more makes room for another one', async () => {
  const { task, ask } = await unpaidTask();
  const { data: late } = await create(ask, task.id);
  service.control.moveClock(29.5 * 60_000);
  const { data: next } = await create(ask, task.id);
  expect(() => service.control.payments.pay(late as bigint)).toThrow('支付单已关闭');
  await ask(`POST payment/order/${next}/cancel`, {});
  expect(await ask(`GET payment/escrow/task/${task.id}/latest`)).toMatchObject({ data: { id: next, paymentState: 'cancelled' } });
});

test('what is missing is filled in before, and an open order fixes the amounts', async () => {
  const { task, ask } = await unpaidTask();
  const [node] = task.pieces;
  if (!node) throw new Error('The task has no nodes.');
  Object.assign(node, { amount: 0, title: '节点 1' });
  expect(await create(ask, task.id)).toMatchObject({ code: 409 });
  expect(await ask(`GET task/${task.id}/readiness`)).toMatchObject({
    data: { ready: false, patchable: true, missing: [{ message: '节点 1 缺少名称' }, { message: '节点 1 缺少金额' }] },
  });
  const fill = (allocatedAmount: number) =>
    ask(`PATCH task/${task.id}/definition/nodes`, { nodes: [{ nodeId: node.id, nodeTitle: '选题', allocatedAmount }] });
  expect(await fill(0.001)).toMatchObject({ code: 400 });
  expect(await fill(12.5)).toMatchObject({ code: 0 });
  expect(await ask(`GET task/${task.id}/readiness`)).toMatchObject({ data: { ready: true, amountLocked: false } });
  await create(ask, task.id);
  expect(await fill(1)).toMatchObject({ code: 409 });
});

test('a node that came later has an order of its own, and is free once that is paid', async () => {
  const { task, ask } = await unpaidTask();
  service.control.payments.pay((await create(ask, task.id)).data as bigint);
  const supplement = () => ask(`POST payment/escrow/${task.id}/supplement`, {});
  expect(await supplement()).toMatchObject({ code: 409 });

  const added = service.control.tasks.extend(task.id, { title: '补充校对', output: '校对记录', worker: 'human', days: 2, amount: 300 });
  const nodes = async () => {
    const { data } = await ask(`GET pool/task/${task.id}/task-detail`);
    return (data as { decomposeDraftNodes: readonly { appNodeId?: bigint }[] }).decomposeDraftNodes.map(({ appNodeId }) => appNodeId);
  };
  // Its publisher sees it, but nobody can work on it.
  expect(await nodes()).toEqual([...task.pieces.slice(0, -1).map(({ id }) => id), undefined]);
  const { data } = await supplement();
  const { orderId } = data as { orderId: bigint };
  expect(await ask(`GET payment/order/${orderId}`)).toMatchObject({
    data: { businessType: 'task_scope_supplement', orderAmount: '300.00' },
  });
  service.control.payments.pay(orderId);
  expect(await nodes()).toContain(added);
});

test('nobody is promised more time to pay than the task itself has', async () => {
  const { task } = await unpaidTask();
  const publisher = Object.values(demoUsers).find(({ id }) => id === task.publisherId) ?? demoUsers.linMu;
  const closesAt = (task.approvedAt ?? 0) + 72 * hour;
  service.control.moveClock(closesAt - Date.now() - 10 * 60_000);
  const ask = await signIn(service, publisher);
  const { data: orderId } = await create(ask, task.id);
  expect(await ask(`GET payment/order/${orderId}`)).toMatchObject({ data: { payDeadlineEpochSecond: Math.floor(closesAt / 1_000) } });
  service.control.moveClock(10 * 60_000);
  expect(await ask(`GET payment/order/${orderId}`)).toMatchObject({ data: { paymentState: 'cancelled', paySecondsLeft: 0 } });
});

test('an approved task that is never paid for is closed, after a word to its publisher', async () => {
  const { task } = await unpaidTask();
  const notices = () => service.state.account.noticesOf(task.publisherId).map(({ noticeTitle }) => noticeTitle);
  // It was approved more than a day ago, and less than two.
  service.control.moveClock(24 * 3_600_000);
  expect(notices()).toContain('报酬还没有托管');
  expect(task.stage).toBe('pending_escrow');
  service.control.moveClock(48 * 3_600_000);
  expect(task.stage).toBe('expired');
});
