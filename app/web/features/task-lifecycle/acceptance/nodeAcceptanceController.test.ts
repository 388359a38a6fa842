import { beforeEach, expect, test } from 'vitest';
import { currentUserId, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { testCommand } from '#web/testCommand.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { createNodeAcceptanceController } from './nodeAcceptanceController.ts';

const task = { taskId: '9001', taskMode: 'market', workflowState: 'reviewing', publishReviewStatus: 2, paymentStatus: 1 };
const owned = { ...task, publisherUserId: '7002' };
const delivery = { taskId: '9001', nodeId: '501', providerUserId: '7001', submitVersion: 2, acceptanceId: '771', outputContent: '第二版' };
const node = { id: '501', taskId: '9001', ownerUserId: '7001', acceptanceSnapshotJson: '["首屏 2 秒内打开"," ","适配手机"]' };
const submitted = { ...node, workflowState: 'submitted', latestDelivery: delivery };
const terms = { nodeId: '501', revisionLimit: 2, revisionRemaining: 1 };
const reviewed = (reviewCommandId = '5501') => ({
  ...node,
  workflowState: 'completed',
  latestDelivery: delivery,
  latestAcceptance: { id: '771', reviewCommandId, reviewerUserId: '7002', submitNo: 2, status: 2 },
});
const receiptFor = (requestKey: string | null) => ({
  nodeId: '501',
  taskId: '9001',
  acceptanceId: '771',
  reviewCommandId: '5501',
  reviewReceiptId: '5502',
  requestKey,
});

function answerFor({ path }: Call, row: object, ofTerms: object = terms) {
  if (path.endsWith('/detail')) return owned;
  if (path.endsWith('/terms')) return { taskId: '9001', nodes: [ofTerms] };
  if (path.endsWith('/settlement')) return { nodeId: '501', settlementId: '88', state: 'succeeded' };
  return { list: [row], total: 1 };
}

function approve(controller: ReturnType<typeof createNodeAcceptanceController>) {
  const checks = controller.getState().draft?.checks.map((check) => ({ ...check, status: 'approved' as const }));
  controller.edit({ action: 'approve', checks });
  return controller.submit();
}

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7002' }));

test('a review whose records could not be read waits with its receipt, and is confirmed when the controller is opened again', async () => {
  let node: object = submitted;
  let isClosed = false;
  const calls = serve((call) => {
    const { method, headers } = call;
    if (method === 'POST') {
      isClosed = true;
      return json({ code: 0, data: receiptFor(headers.get('X-Request-Id')) });
    }
    if (isClosed) return json({ code: 403, msg: '无权查看' });
    return json({ code: 0, data: answerFor(call, node) });
  });
  const open = async () => {
    const controller = createNodeAcceptanceController('9001', '501');
    await controller.refresh();
    return controller;
  };
  const controller = await open();
  await controller.submit();
  expect([controller.getState().error, controller.missing()]).toEqual(['请选择验收决定', '请选择验收决定']);
  await approve(controller);
  expect(controller.getState()).toMatchObject({
    error: '验收结果未确认，原决定与请求已保留；请先核对结果。',
    held: { receipt: { reviewCommandId: '5501' } },
  });

  isClosed = false;
  node = reviewed('5600');
  expect((await open()).getState()).toMatchObject({ error: '已收到回执，但当前版本与验收记录尚未独立核对，请继续核对。', notice: '' });
  node = reviewed();
  expect((await open()).getState()).toMatchObject({ held: undefined, error: '', notice: '验收已确认；资金结果请核对结算与渠道记录。' });
  expect([calls.filter(({ method }) => method === 'POST').length, localStorage.getItem('tv-node-acceptance-v1:7002:9001:501')]).toEqual([
    1,
    null,
  ]);
});

test('a decision on a version that was replaced is not sent, and its words stay for the new one', async () => {
  let version = 2;
  const calls = serve((call) =>
    json({ code: 0, data: answerFor(call, { ...submitted, latestDelivery: { ...delivery, submitVersion: version } }) }),
  );
  const controller = createNodeAcceptanceController('9001', '501');
  await controller.refresh();
  controller.edit({ action: 'reject', reason: '首屏过慢' });
  version = 3;
  await controller.refresh();
  await controller.submit();
  expect(controller.getState().error).toBe('正式交付版本已变化，请重新核对后采用最新版本');
  controller.adoptLatest();
  expect(controller.getState().draft).toMatchObject({ version: 3, action: 'reject', reason: '首屏过慢' });
  expect(calls.some(({ method }) => method === 'POST')).toBe(false);
});

test('the reason of a return whose answer was lost does not wait for the next version', async () => {
  let row: object = submitted;
  serve((call) => {
    if (call.method !== 'POST') return json({ code: 0, data: answerFor(call, row) });
    const latestAcceptance = { ...reviewed().latestAcceptance, status: 3 };
    row = { ...submitted, latestDelivery: { ...delivery, submitVersion: 3, acceptanceId: '772' }, latestAcceptance };
    throw new TypeError();
  });
  const controller = createNodeAcceptanceController('9001', '501');
  await controller.refresh();
  controller.edit({ action: 'reject', reason: '首屏过慢' });
  await controller.submit();
  const { held } = controller.getState();
  if (held) await controller.discard(held);
  controller.adoptLatest();
  expect(controller.getState()).toMatchObject({ held: undefined, draft: { version: 3, action: '', reason: '' } });
});

test('whatever happens on the way, a version is reviewed once and shown as done only when read back', () =>
  testCommand(
    {
      open() {
        const controller = createNodeAcceptanceController('9001', '501');
        return { ...controller, check: controller.refresh };
      },
      async begin(controller, choice) {
        await controller.refresh();
        if (choice === 0) return approve(controller);
        controller.edit({ action: 'reject', reason: `返工${choice}` });
        await controller.submit();
      },
      isSingle: true,
      isFoundByReceipt: true,
      shownDone: (controller) => controller.getState().confirmed?.requestId,
      receipt: ({ requestId }) => receiptFor(requestId),
      records([review], call) {
        const { action = '' } = review ? JSON.parse(review.call.body) : {};
        const [workflowState, status] = action === 'approve' ? ['completed', 2] : ['revision_requested', 3];
        const latestAcceptance = { ...reviewed().latestAcceptance, reviewerUserId: currentUserId(), status };
        const row = review ? { ...submitted, workflowState, latestAcceptance } : submitted;
        return call.path.endsWith('/detail') ? { ...task, publisherUserId: currentUserId() } : answerFor(call, row);
      },
    },
    { numRuns: 200 },
  ));

test.each([
  ['while the terms are unread', { nodeId: '502' }, '返工约定尚未读取，请重新核对'],
  ['once no revision is left', { ...terms, revisionRemaining: 0 }, '返工次数已用完，不能再次补证或返工'],
  ['without a limit', { nodeId: '501' }, ''],
])('a node is returned or not: %s', async (_name, ofTerms, missing) => {
  serve((call) => json({ code: 0, data: answerFor(call, submitted, ofTerms) }));
  const controller = createNodeAcceptanceController('9001', '501');
  await controller.refresh();
  controller.edit({ action: 'reject' });
  expect(controller.missing()).toBe('补证或返工必须填写具体原因');
  controller.edit({ reason: '首屏过慢' });
  expect(controller.missing()).toBe(missing);
});
