import { beforeEach, expect, test } from 'vitest';
import { currentUserId, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { testCommand } from '#web/testCommand.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { createWholeAcceptanceController } from './wholeAcceptanceController.ts';

const settlement = { settlementId: '88', providerUserId: '5', milestoneId: '61', releaseLedgerId: '62', commissionLedgerId: '63' };
const waiting = {
  isWholeDelivery: true,
  viewerRole: 'publisher',
  state: 'submitted',
  canReview: true,
  submitNo: 1,
  submitContent: '第一稿',
  submissions: [{ submitNo: 1, status: 1 }],
};
const task = { taskId: '9001', nodeCount: 0, publisherUserId: '7', taskWorkflowState: 'reviewing', wholeDelivery: waiting };
const reviewed = (action: string, rejectReason = '') => {
  const isApproval = action === 'approve';
  const submissions = [{ submitNo: 1, status: isApproval ? 2 : 3 }];
  const whole = { ...waiting, state: isApproval ? 'accepted' : 'claimed', canReview: false, submissions, rejectReason };
  return { ...task, taskWorkflowState: isApproval ? 'accepted' : 'in_progress', wholeDelivery: whole };
};
const receiptFor = (body: string) => ({
  taskId: '9001',
  acceptanceId: '771',
  ...(JSON.parse(body).action === 'approve' ? { workflowState: 'accepted', settlement } : { workflowState: 'in_progress' }),
});
const answerFor = ({ path }: Call, row: object, paid: object = settlement) =>
  path.endsWith('/terms') ? { taskId: '9001' } : path.endsWith('/settlement') ? { taskId: '9001', ...paid } : row;

async function openController() {
  const controller = createWholeAcceptanceController('9001');
  await controller.refresh();
  return controller;
}

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

test('whatever happens on the way, a whole is reviewed once and said to be so only when read back', () =>
  testCommand(
    {
      open() {
        const controller = createWholeAcceptanceController('9001');
        return { ...controller, check: controller.refresh };
      },
      async begin(controller, choice) {
        await controller.refresh();
        controller.edit({ reason: `返工${choice}` });
        await controller.decide(choice === 0 ? 'approve' : 'reject');
      },
      isSingle: true,
      isFoundByReceipt: true,
      shownDone: (controller) => controller.getState().confirmed?.requestId,
      receipt: ({ call }) => receiptFor(call.body),
      records([review], call) {
        const { action, reason } = review ? JSON.parse(review.call.body) : {};
        return answerFor(call, { ...(review ? reviewed(action, reason) : task), publisherUserId: currentUserId() });
      },
    },
    { numRuns: 200 },
  ));

test.each([
  ['is accepted once the money is where the receipt says', 'market', settlement, '整单验收与结算记录已回读确认；实际到账以渠道记录为准。'],
  ['stays open while another settlement is found', 'market', { ...settlement, settlementId: '89' }, ''],
  ['stays open while a part of it is missing', 'market', { ...settlement, commissionLedgerId: undefined }, ''],
  ['needs no money in a private project', 'private_project', {}, '整单已验收通过；内部项目不放款。'],
])('a whole %s', async (_name, taskMode, paid, notice) => {
  let row: object = { ...task, taskMode };
  serve((call) => {
    if (call.method !== 'POST') return json({ code: 0, data: answerFor(call, row, paid) });
    row = { ...reviewed('approve'), taskMode };
    return json({ code: 0, data: receiptFor(call.body) });
  });
  const controller = await openController();
  await controller.decide('approve');
  expect(controller.getState()).toMatchObject({
    notice,
    error: notice ? '' : '已收到回执，正式版本或结算记录尚未核对一致，请继续核对。',
  });
});

test('an acceptance whose money could not be looked up is not let go of', async () => {
  let row: object = task;
  serve((call) => {
    if (call.path.endsWith('/settlement')) return json({ code: 500 });
    if (call.method !== 'POST') return json({ code: 0, data: answerFor(call, row) });
    row = reviewed('approve');
    return json({ code: 0, data: receiptFor(call.body) });
  });
  const controller = await openController();
  await controller.decide('approve');
  const { held } = controller.getState();
  if (held) await controller.discard(held);
  expect(controller.getState().held).toMatchObject({ payload: { action: 'approve' }, receipt: { settlement } });
});

test('a decision that got no answer never goes to a newer version, and the typed reason outlives letting go of it', async () => {
  let row: object = task;
  const calls = serve((call) => (call.method === 'POST' ? json({ code: 500 }) : json({ code: 0, data: answerFor(call, row) })));
  const controller = await openController();
  controller.edit({ reason: '缺少说明' });
  await controller.decide('reject');
  row = { ...task, wholeDelivery: { ...waiting, submitNo: 2, submissions: [{ submitNo: 2, status: 1 }] } };
  await controller.refresh();
  await controller.resume();
  expect(calls.filter(({ method }) => method === 'POST')).toHaveLength(1);
  const { held } = controller.getState();
  if (held) await controller.discard(held);
  expect(controller.getState()).toMatchObject({ held: undefined, draft: { reason: '缺少说明' } });
});

test('the reason of a return whose answer was lost does not wait for the next version', async () => {
  let row: object = task;
  serve((call) => {
    if (call.method !== 'POST') return json({ code: 0, data: answerFor(call, row) });
    row = reviewed('reject', '缺少说明');
    throw new TypeError();
  });
  const controller = await openController();
  controller.edit({ reason: ' 缺少说明' });
  await controller.decide('reject');
  const submissions = [
    { submitNo: 1, status: 3 },
    { submitNo: 2, status: 1 },
  ];
  row = { ...task, wholeDelivery: { ...waiting, submitNo: 2, submissions } };
  const { held } = controller.getState();
  if (held) await controller.discard(held);
  expect(controller.getState()).toMatchObject({ held: undefined, draft: { reason: '' } });
});

test.each([
  ['reject', ' ', undefined, '请填写具体返工意见'],
  ['reject', '缺少说明', 0, '返工次数已用完，请验收通过或申请平台介入'],
] as const)('a whole is not returned: %s "%s", %s left', async (action, reason, revisionRemaining, error) => {
  const calls = serve((call) => json({ code: 0, data: answerFor(call, { ...task, wholeDelivery: { ...waiting, revisionRemaining } }) }));
  const controller = await openController();
  controller.edit({ reason });
  await controller.decide(action);
  expect([controller.getState().error, calls.some(({ method }) => method === 'POST')]).toEqual([error, false]);
});
