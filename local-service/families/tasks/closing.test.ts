import { afterEach, beforeEach, expect, test } from 'vitest';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { type Ask, signIn } from '#local-service/testClient.ts';
import { stateOf, type Task } from './records.ts';

let service: LocalService;
beforeEach(async () => {
  service = await openLocalService();
});
afterEach(() => service.close());

const people = Object.values({ ...demoUsers, ...demoPeople });
async function signInAs(userId: bigint | undefined): Promise<Ask> {
  const user = people.find(({ id }) => id === userId);
  if (!user) throw new Error('Nobody has this id.');
  return signIn(service, user);
}

function taskWhere(fits: (task: Task) => boolean): Task {
  const task = service.state.tasks.tasks.find(fits);
  if (!task) throw new Error('The demo has no such task.');
  return task;
}

test('a task whose nodes are all paid is confirmed once, rated by both sides, and sealed', async () => {
  const task = taskWhere((known) => stateOf(known) === 'pending_acceptance');
  const [node] = task.pieces;
  const publisher = await signInAs(task.publisherId);
  const owner = await signInAs(node?.owner?.userId);
  const path = `task/${task.id}`;
  expect(await publisher(`GET ${path}/final-confirmation`)).toMatchObject({
    data: {
      finalConfirmable: true,
      remainingLockedAmount: '0.00',
      nodes: task.pieces.map(({ id }) => ({ nodeId: id, settlementState: 'succeeded' })),
    },
  });
  expect(await owner(`GET node/${node?.id}/settlement`)).toMatchObject({
    data: { settlementId: node?.settlement?.id, releaseLedgerId: expect.anything(), pendingAmount: '0.00' },
  });
  expect(await owner(`POST ${path}/accept`, { action: 'accept' })).toMatchObject({ code: 403 });
  expect(await owner(`GET ${path}/completion`)).toMatchObject({ code: 409 });

  const accept = (requestId: string) => publisher(`POST ${path}/accept`, { action: 'accept' }, { 'X-Request-Id': requestId });
  const { data } = await accept('accept-1');
  expect(data).toMatchObject({ workflowState: 'accepted', requestKey: 'accept-1' });
  expect(await accept('accept-1')).toMatchObject({ data: { ...(data as object), idempotentReplay: true } });
  expect(await accept('accept-2')).toMatchObject({ data: { alreadyAccepted: true, requestKey: 'accept-1' } });

  const rate = async (ask: Ask) => {
    const { targets } = (await ask(`GET ${path}/completion`)).data as { targets: readonly { targetKey: string }[] };
    return ask(`POST ${path}/rating`, { targetKey: targets[0]?.targetKey, rating: 5, content: '沟通顺畅，交付及时', tags: [] });
  };
  expect(await rate(owner)).toMatchObject({ code: 0 });
  expect(await rate(owner)).toMatchObject({ code: 409 });
  expect(await rate(publisher)).toMatchObject({ code: 0 });
  const sealed = await owner(`POST ${path}/archive`);
  expect(sealed).toMatchObject({ data: { alreadyArchived: false } });
  expect(await publisher(`POST ${path}/archive`)).toMatchObject({ data: { ...(sealed.data as object), alreadyArchived: true } });
  expect(await publisher(`GET ${path}/completion`)).toMatchObject({
    data: { archived: true, ratings: [{ reviewerRole: 'provider' }, { reviewerRole: 'task_owner' }] },
  });
});

test('a dispute about the last node ends its task without a confirmation', async () => {
  const { control } = service;
  const task = taskWhere(
    ({ stage, pieces, ...known }) =>
      stage === 'published' &&
      known.claimStrategy === 'by_node' &&
      pieces.every(({ owner, progress }) => owner && ['submitted', 'completed'].includes(progress ?? '')) &&
      pieces.some(({ progress }) => progress === 'submitted'),
  );
  const disputed = task.pieces.filter(({ progress }) => progress === 'submitted');
  const publisher = await signInAs(task.publisherId);
  const open = async (ask: Ask, nodeId: bigint | undefined, reason = '交付缺少约定的一半内容') =>
    ask('POST dispute/create', { taskId: task.id, nodeId, reason });
  const [first] = disputed;
  const owner = await signInAs(first?.owner?.userId);
  expect(await open(owner, first?.id, '太少')).toMatchObject({ code: 400 });
  const { data } = await open(owner, first?.id);
  const { disputeId } = data as { disputeId: bigint };
  expect(await open(publisher, first?.id)).toMatchObject({ code: 409, msg: expect.stringContaining('已有进行中') });
  expect(await publisher(`GET dispute/${disputeId}`)).toMatchObject({
    data: { nodeId: first?.id, evidence: [{ fileUrl: expect.stringMatching(/^snapshot:/) }] },
  });
  expect(stateOf(task)).toBe('reviewing');
  await owner(`POST dispute/${disputeId}/withdraw`);
  expect(first?.progress).toBe('submitted');

  for (const node of disputed) {
    const again = (await open(publisher, node.id)).data as { disputeId: bigint };
    control.disputes.seal(again.disputeId);
    control.disputes.decide(again.disputeId, 10_000n, '双方部分承担');
    control.disputes.execute(again.disputeId);
    control.payments.refundArrives(task.orderId ?? 0n);
  }
  expect(await publisher(`GET ${`task/${task.id}`}/final-confirmation`)).toMatchObject({
    data: { workflowState: 'completed_with_dispute', finalConfirmable: false, remainingLockedAmount: '0.00' },
  });
  expect(await owner(`GET task/${task.id}/completion`)).toMatchObject({ code: 0 });
});
