import { beforeEach, expect, test, vi } from 'vitest';
import { createOrderRecord } from '#web/features/service-orders/orderRecord.ts';
import { buyerId, delivered, delivery, paidOrder, sellerId, serveOrder } from '#web/features/service-orders/testOrder.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { createOrderDeliveryController } from './orderDeliveryController.ts';

async function openDelivery(viewerId: string, records: typeof paidOrder, ...answers: (object | 'lost')[]) {
  const served = serveOrder(records, ...answers);
  const panel = createOrderDeliveryController(createOrderRecord('7001', viewerId));
  await panel.refresh();
  return { panel, ...served };
}
const submitted = (fields?: object) => ({
  code: 0,
  data: { deliveryId: '501', deliveryVersion: 1, orderVersion: 13, settled: false, status: 'submitted', ...fields },
});

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: sellerId }));

test('a delivery is made once, whatever became of its answers', async () => {
  const { panel, writes } = await openDelivery(sellerId, paidOrder, 'lost', submitted({ orderVersion: 14 }), submitted());
  panel.edit({ summary: ' 完成 ', artifactIds: ['62', '61'] });
  await panel.perform('submit');
  expect(panel.getState().error).toMatch(/。内容已保留；网络中断可直接重试，版本变化请先刷新核对。$/);
  await panel.perform('submit');
  expect(panel.getState().error).toMatch(/^服务端回执不完整/);
  await panel.perform('submit');
  expect(panel.getState()).toMatchObject({ notice: '第 1 版已提交，等待买家验收。', error: '', draft: { summary: '', artifactIds: [] } });
  const [first, ...others] = writes();
  expect(first).toMatchObject({
    expectedVersion: 12,
    expectedDeliveryVersion: 0,
    executionId: '301',
    artifactIds: ['62', '61'],
    summary: '完成',
  });
  expect(others).toEqual([first, first]);
});

test('a delivery for an order that has moved on waits until the seller has looked at it', async () => {
  const { panel, service, writes } = await openDelivery(sellerId, paidOrder, { code: 409, msg: '版本冲突' }, submitted());
  panel.edit({ summary: '完成', artifactIds: ['61'] });
  service.order = { ...paidOrder.order, version: 13 };
  await panel.perform('submit');
  await panel.perform('submit');
  expect([panel.getState().moved, writes().length]).toEqual(['unseen', 1]);
  panel.adopt({ artifactIds: [] });
  expect(panel.getState()).toMatchObject({ moved: undefined, draft: { summary: '完成', artifactIds: [] } });
  await panel.perform('submit');
  expect(writes()[1]).toMatchObject({ expectedVersion: 13, requestId: expect.not.stringMatching(writes()[0].requestId) });
});

test('a seller who comes back to a delivery finds its words and its files', async () => {
  const draft = { summary: '完成', artifactIds: ['61'] };
  (await openDelivery(sellerId, paidOrder)).panel.edit(draft);
  const { panel } = await openDelivery(sellerId, paidOrder);
  expect(panel.getState().draft).toEqual(draft);
});

test('the buyer accepts what they were asked about, and nothing that takes its place meanwhile', async () => {
  const { panel, service, writes } = await openDelivery(buyerId, delivered, { code: 409, msg: '版本冲突' });
  const ask = vi.spyOn(businessDialog, 'confirm').mockResolvedValueOnce(false);
  await panel.perform('accept');
  expect([writes(), panel.getState().busy]).toEqual([[], undefined]);
  ask.mockImplementationOnce(async () => {
    service.order = { ...paidOrder.order, version: 13 };
    service.deliveries = { latestDeliveryVersion: 2, list: [{ ...delivery, deliveryId: '502', deliveryVersion: 2 }] };
    await panel.refresh();
    return true;
  });
  await panel.perform('accept');
  expect([writes(), panel.getState().error]).toEqual([[], expect.stringMatching(/^内容已有变化/)]);
});

test('a version is accepted only while no revision of it is open, and its seller delivers only the work of that revision', async () => {
  const revision = { revisionId: '601', round: 1, deliveryVersion: 1, deliveryId: '501', instruction: '补充', status: 'started' };
  const revisions = { ...paidOrder.revisions, usedRevisions: 1, remainingRevisions: 1 };
  const mayOf = async (viewerId: string, executionId: string) => {
    const list = [{ ...revision, executionId }];
    return (await openDelivery(viewerId, { ...delivered, revisions: { ...revisions, list } })).panel.getState().data?.may;
  };
  expect(await mayOf(buyerId, '301')).toEqual({ submit: false, accept: false });
  expect(await mayOf(sellerId, '301')).toEqual({ submit: true, accept: false });
  expect(await mayOf(sellerId, '302')).toEqual({ submit: false, accept: false });
});
