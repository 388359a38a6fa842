import { beforeEach, expect, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { createEscrowController } from './escrowController.ts';

const user = '7';
const taskId = '11';
const awaiting = { taskMode: 'market', workflowState: 'pending_escrow', paymentStatus: 0 };
const paid = { ...awaiting, workflowState: 'escrow_paid', paymentStatus: 1 };
const orderRow = (fields: object) => ({
  id: 21,
  ownerUserId: user,
  escrowTaskId: taskId,
  paymentState: 'pending',
  orderAmount: '100.00',
  paySecondsLeft: 1_800,
  ...fields,
});
const payParams = { orderId: 21, tradeType: 'NATIVE', amount: 100, payAmountYuan: '100.00', code_url: 'weixin://1' };

/** A service whose records a test may change. A function answers in place of a record. */
function open(records: { order?: object; task?: object; funding?: object; params?: object; channel?: object } = {}) {
  const service = {
    order: undefined as object | undefined,
    task: awaiting as object,
    funding: { ready: true } as object,
    params: payParams as object,
    channel: { liveMode: true } as object,
    ...records,
    write: (_call: Call): Response => json({ code: 0 }),
  };
  const calls = serve((call) => {
    if (call.method !== 'GET') return service.write(call);
    const data = call.path.endsWith('/payment/readiness')
      ? { nativeReady: 1, payEnabled: 1, ...service.channel }
      : call.path.endsWith('/readiness')
        ? { taskId, ...service.funding }
        : call.path.endsWith('/pay-params')
          ? service.params
          : call.path.endsWith('/detail')
            ? { id: taskId, ownerUserId: user, publishReviewStatus: 2, reviewVerified: 1, ...service.task }
            : (service.order ?? null);
    return json({ code: 0, data });
  });
  const written = () => calls.filter(({ method }) => method !== 'GET').map(({ headers }) => headers.get('X-Request-Id'));
  return { service, escrow: createEscrowController(taskId, 'first'), written };
}

beforeEach(() => {
  localStorage.clear();
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: user });
});

test.each([
  ['no order', {}, { phase: 'ready', canCreate: true }],
  ['texts are missing', { funding: { ready: false, patchable: true } }, { phase: 'fill', canCreate: false }],
  ['a minute and a second left', { order: orderRow({ paySecondsLeft: 61 }) }, { phase: 'pending', canCreate: false }],
  ['a minute left', { order: orderRow({ paySecondsLeft: 60 }) }, { phase: 'terminal', canCreate: true }],
  ['nobody knows how long', { order: orderRow({ paySecondsLeft: null }) }, { phase: 'error', canCreate: false }],
  ['an order that was cancelled', { order: orderRow({ paymentState: 'cancelled' }) }, { phase: 'terminal', canCreate: true }],
  ['a paid order, an unpaid task', { order: orderRow({ paymentState: 'paid' }) }, { phase: 'paid_task_pending', canCreate: false }],
  ['both paid', { order: orderRow({ paymentState: 'paid' }), task: paid }, { phase: 'complete', canCreate: false }],
  ['a task under review', { task: { ...awaiting, publishReviewStatus: 1 } }, { phase: 'blocked', canCreate: false }],
  ['an order of nothing', { order: orderRow({ orderAmount: 0 }) }, { phase: 'error', order: undefined }],
  ["somebody else's order", { order: orderRow({ ownerUserId: 8 }) }, { phase: 'error', order: undefined }],
])('%s', async (_name, records, shown) => {
  const { escrow } = open(records);
  await escrow.refresh();
  expect(escrow.getState()).toMatchObject(shown);
});

test('the old order does not show that a new one was made', async () => {
  const { service, escrow, written } = open({ order: orderRow({ paymentState: 'expired' }) });
  service.write = () => {
    throw new TypeError('Failed to fetch');
  };
  await escrow.create();
  await escrow.refresh();
  expect(escrow.getState()).toMatchObject({ phase: 'unknown', canCreate: true, order: { id: '21' } });

  service.write = () => {
    service.order = orderRow({ id: 22 });
    return json({ code: 0, data: 22 });
  };
  await escrow.create();
  expect(escrow.getState()).toMatchObject({ phase: 'pending', held: undefined, order: { id: '22' } });
  expect(written()).toEqual([written()[0], written()[0]]);
});

test('a refused order says why, and the next one is another', async () => {
  const { service, escrow, written } = open();
  service.write = () => json({ code: 409, msg: '任务资料尚未补齐' });
  await escrow.create();
  expect(escrow.getState()).toMatchObject({ phase: 'ready', error: '任务资料尚未补齐', held: undefined });
  await escrow.create();
  expect(new Set(written()).size).toBe(2);
});

test.each([
  ['the amount of the order', {}, { qr: 'weixin://1', error: '' }],
  [
    'a test amount',
    { channel: { liveMode: false }, params: { ...payParams, payAmountYuan: '0.01' } },
    { qr: 'weixin://1', payAmount: '0.01' },
  ],
  [
    'another amount',
    { params: { ...payParams, payAmountYuan: '0.01' } },
    { qr: '', error: '真实支付扣款金额与托管订单不一致，二维码未展示。' },
  ],
  ['another order', { params: { ...payParams, orderId: 22 } }, { qr: '', error: '微信支付参数与订单编号、金额或类型不一致。' }],
  ['no payments now', { channel: { payEnabled: false } }, { qr: '', error: '微信支付尚未启用。' }],
])('a code for %s', async (_name, records, shown) => {
  const { escrow } = open({ order: orderRow({}), ...records });
  await escrow.payment.requestQr();
  expect(escrow.getState()).toMatchObject(shown);
  // The next quiet reading leaves it as it is.
  await escrow.payment.refresh();
  expect(escrow.getState()).toMatchObject(shown);
});

test('a code is withdrawn a minute before its order closes', async () => {
  const { escrow } = open({ order: orderRow({ paySecondsLeft: 65 }) });
  await escrow.payment.requestQr();
  const { payUntil } = escrow.getState();
  vi.spyOn(Date, 'now').mockReturnValue(payUntil);
  escrow.payment.tick();
  expect(escrow.getState()).toMatchObject({ phase: 'terminal', qr: '', canCreate: true });
});

test('a cancellation whose answer was lost is sent again as it was', async () => {
  const { service, escrow, written } = open({ order: orderRow({}) });
  service.write = () => json({ code: 500 }, 500);
  await escrow.cancelOrder();
  expect(escrow.getState().error).toBe('取消回执尚未确认，请刷新核对');
  service.write = () => {
    service.order = orderRow({ paymentState: 'cancelled' });
    return json({ code: 500 }, 500);
  };
  await escrow.cancelOrder();
  expect(escrow.getState()).toMatchObject({ phase: 'terminal', notice: '本托管单已关闭，可重新建单。' });
  expect(written()).toEqual([written()[0], written()[0]]);
});

test('what was filled in counts as saved once the task shows it', async () => {
  const funding = { ready: false, patchable: true, wholeDelivery: true, budgetAmount: 0 };
  const { service, escrow, written } = open({ funding });
  const patch = { kind: 'budget', budgetAmount: 12.5 } as const;
  service.write = () => json({ code: 500 }, 500);
  await escrow.saveFunding(patch);
  expect(escrow.getState()).toMatchObject({ phase: 'fill', fillError: '上次保存尚未确认完成，本机输入已保留，请核对后重试。' });
  service.write = () => {
    service.funding = { ...funding, ready: true, budgetAmount: '12.50' };
    return json({ code: 500 }, 500);
  };
  await escrow.saveFunding(patch);
  expect(escrow.getState()).toMatchObject({ phase: 'ready', notice: '已补齐，可以去托管了', fillError: '' });
  expect(written()).toEqual([written()[0], written()[0]]);
});

test('what another window has filled in meanwhile is not written over unseen', async () => {
  const funding = { ready: false, patchable: true, wholeDelivery: true, budgetAmount: 0 };
  const { service, escrow, written } = open({ funding });
  await escrow.refresh();
  service.funding = { ...funding, ready: true, budgetAmount: '900.00' };
  await escrow.saveFunding({ kind: 'budget', budgetAmount: 800 });
  expect(escrow.getState()).toMatchObject({ phase: 'ready', error: '任务资料已在别处更新，本次没有保存，请核对。' });
  expect(written()).toEqual([]);
});

test('a code ends when it was said to, though the service always answers that there is time left', async () => {
  const { escrow } = open({ order: orderRow({ paySecondsLeft: 65 }) });
  await escrow.payment.requestQr();
  const { payUntil } = escrow.getState();
  vi.spyOn(Date, 'now').mockReturnValue(payUntil - 1);
  await escrow.payment.refresh();
  escrow.payment.tick();
  expect(escrow.getState()).toMatchObject({ phase: 'pending', qr: 'weixin://1', payUntil });
  vi.spyOn(Date, 'now').mockReturnValue(payUntil);
  escrow.payment.tick();
  expect(escrow.getState()).toMatchObject({ phase: 'terminal', qr: '' });
});

test.each([
  ['that belongs to somebody else', JSON.stringify({ actor: '8', taskId })],
  ['of which only a part is left', `{"actor":"${user}"`],
])('nothing is built on a record %s, until its user goes on from what the service shows', async (_which, record) => {
  localStorage.setItem(`telvaro.task-escrow.${user}.${taskId}`, record);
  const { escrow, written } = open({ order: orderRow({}) });
  await escrow.create();
  await escrow.cancelOrder();
  expect(escrow.getState()).toMatchObject({ phase: 'unknown', canCancel: false, error: '本机订单记录与当前账号任务不一致。' });
  expect(written()).toEqual([]);

  await escrow.trustService();
  expect(escrow.getState()).toMatchObject({ phase: 'pending', canCancel: true, canCreate: false, error: '', order: { id: '21' } });
  await escrow.cancelOrder();
  expect(written()).toHaveLength(1);
});
