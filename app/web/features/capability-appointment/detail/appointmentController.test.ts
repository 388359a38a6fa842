import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { toAppointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { createAppointmentController, type DetailAction, strandedFields } from './appointmentController.ts';
import { blankInputs, type DetailInputs } from './detailInputs.ts';

type Answer = object | 'lost' | 'failing' | 'too late';

/** An appointment as the service has it, and what becomes of each write. */
async function openAppointment(detail: object, ...answers: Answer[]) {
  const service = { detail };
  const calls = serve(({ method }) => {
    if (method === 'GET') return json({ code: 0, data: service.detail });
    const answer = answers.shift() ?? {};
    if (answer === 'lost') throw new TypeError('Failed to fetch');
    if (answer === 'too late') return json({ code: 409, msg: '预约状态已变化' });
    return json(answer === 'failing' ? { code: 503, msg: '服务暂不可用' } : { code: 0, data: answer });
  });
  const controller = createAppointmentController('1024');
  await controller.refresh();
  const writes = () => calls.filter(({ method }) => method === 'POST');
  return { controller, service, writes, ids: () => writes().map(idOf) };
}
const idOf = ({ headers }: Call) => headers.get('X-Request-Id');

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

test('a delivery that is tried again is the same to the letter, and what was written stays until it is done', async () => {
  const { controller, writes, ids } = await openAppointment({ workflowState: 'confirmed', allowedActions: '["deliver"]' }, 'failing', {
    idempotentReplay: true,
  });
  vi.useFakeTimers({ toFake: ['Date'], now: 1 });
  onTestFinished(() => void vi.useRealTimers());
  controller.edit({ deliveryNote: ' 首版完成 ', attachments: 'https://f.example/a.pdf\n\n 见群文件 ', verification: '已验证' });
  expect(await controller.perform('deliver')).toBe(false);
  expect(controller.getState().error).toBe('服务暂不可用。若页面状态没有变化，内容不变再次操作，不会重复执行。');
  vi.setSystemTime(2);
  expect(await controller.perform('deliver')).toBe(true);
  expect([ids()[1], writes()[1]?.body]).toEqual([ids()[0], writes()[0]?.body]);
  expect(controller.getState()).toMatchObject({
    notice: '服务端按相同请求键回放了已有结果。首版交付已写入服务端，等待需求方验收。',
    draft: { deliveryNote: '', verification: '' },
  });
});

test('what was sent just before the window was loaded again is not called unsent, but what differs from it is', () => {
  const deliveryEvidenceJson = '{"attachmentUrls":["https://f.example/a.pdf"]}';
  const appointment = toAppointment({ status: 'delivered', currentDeliveryVersion: 1, deliveryNote: '首版完成', deliveryEvidenceJson });
  const typed = { ...blankInputs, deliveryNote: '首版完成 ', attachments: 'https://f.example/a.pdf\n', supplement: '还没有说的' };
  expect(strandedFields(appointment, typed, undefined)).toEqual(['supplement']);
  expect(strandedFields(appointment, { ...typed, attachments: 'https://f.example/b.pdf' }, undefined)).toEqual([
    'attachments',
    'supplement',
  ]);
});

test.each<[string, Answer]>([
  ['without an answer', 'lost'],
  ['in another window', 'too late'],
])('an action that came true %s is not offered again', async (_name, answer) => {
  const { controller, service } = await openAppointment({ workflowState: 'delivered', allowedActions: ['accept'] }, answer);
  expect(controller.missing('accept')).toBe('请先核对当前版本的交付说明与成果。');
  controller.edit({ checkedVersion: 0 });
  const end = controller.perform('accept');
  service.detail = { workflowState: 'completed', allowedActions: ['review'] };
  expect(await end).toBe(true);
  expect(controller.getState()).toMatchObject({
    error: '',
    notice: '接口响应未确认，但已回读服务端：当前状态为“已完成”，原动作已不再开放，请勿重复提交。',
  });
});

test.each<[DetailAction, Partial<DetailInputs>, object]>([
  ['deliver', { deliveryNote: '首版完成' }, { workflowState: 'delivered', currentDeliveryVersion: 1, deliveryNote: '首版完成' }],
  [
    'terminate',
    { terminateReason: '设备坏了无法继续', isAgreed: true },
    {
      ...{ workflowState: 'refund_pending', terminationType: 'provider_terminate' },
      ...{ terminationReasonCode: 'provider_terminate', terminationReason: '设备坏了无法继续' },
    },
  ],
])('a lost “%s” is known by what was written, not by what was left empty', async (action, typed, after) => {
  const { controller, service } = await openAppointment({ workflowState: 'confirmed', allowedActions: [action] }, 'lost');
  controller.edit(typed);
  const end = controller.perform(action);
  service.detail = after;
  expect(await end).toBe(true);
});

test.each<[DetailAction, Partial<DetailInputs>, object]>([
  ['deliver', { deliveryNote: '首版完成' }, { workflowState: 'confirmed', negotiation: { id: 6, status: 'pending' } }],
  ['deliver', { deliveryNote: '首版完成' }, { workflowState: 'delivered', currentDeliveryVersion: 1, deliveryNote: '另一窗口的交付' }],
  ['cancel', { cancelReason: '时间不合适了' }, { workflowState: 'reschedule_proposed' }],
  [
    'terminate',
    { terminateReason: '设备坏了无法继续', isAgreed: true },
    { workflowState: 'refund_pending', terminationType: 'requester_cancel' },
  ],
  ['review', { rating: '5', review: '准时又细致' }, { workflowState: 'completed', reviewRating: 5, reviewContent: '另一窗口的评价' }],
  [
    'propose_reschedule',
    { newTime: '2099-03-03T10:00', rescheduleReason: '场地冲突了' },
    {
      workflowState: 'reschedule_proposed',
      proposedExpectedTime: '2099-02-02 10:00:00',
      ...{ rescheduleReason: '场地冲突了', rescheduleProposedTime: '2098-12-01 10:00:00' },
    },
  ],
  ['confirm', {}, { workflowState: 'refund_pending' }],
  ['accept', { checkedVersion: 0 }, { workflowState: 'supplement_requested' }],
  ['withdraw_refund_proposal', {}, { workflowState: 'partial_refund_pending', negotiation: { id: 5, status: 'accepted' } }],
  [
    'propose_refund',
    { refundAmount: '30', refundReason: '只完成了一部分' },
    { workflowState: 'confirmed', negotiation: { id: 6, status: 'pending', proposedByMe: true, refundAmount: 40 } },
  ],
])(
  '%s never arrived, and something else happened: nobody says that it is done, and what was written stays',
  async (action, typed, next) => {
    const { controller, service } = await openAppointment(
      { workflowState: 'confirmed', allowedActions: [action], paymentAmount: '100', negotiation: { id: 5, status: 'pending' } },
      'lost',
    );
    controller.edit(typed);
    await controller.perform(action);
    service.detail = next;
    expect(await controller.perform(action)).toBe(false);
    expect(controller.getState()).toMatchObject({ notice: '', error: expect.stringMatching(/^当前状态已不能进行此操作/), draft: typed });
  },
);

const delivered = { workflowState: 'delivered', allowedActions: ['request_supplement', 'propose_refund'], paymentAmount: '100' };

test.each<[string, DetailAction, object]>([
  ['delivery', 'request_supplement', { currentDeliveryVersion: 2 }],
  ['proposal', 'propose_refund', { negotiation: { id: 6, status: 'rejected' } }],
  ['state', 'propose_refund', { workflowVersion: 7 }],
])('the same words about the next %s are another request', async (_name, action, next) => {
  const before = { ...delivered, currentDeliveryVersion: 1, workflowVersion: 5, negotiation: { id: 5, status: 'rejected' } };
  const { controller, service, ids } = await openAppointment(before, 'failing', 'failing');
  controller.edit({ supplement: '请补充验收说明', refundAmount: '30', refundReason: '只完成了一部分' });
  await controller.perform(action);
  await controller.perform(action);
  service.detail = { ...before, ...next };
  await controller.refresh();
  controller.adopt();
  await controller.perform(action);
  expect([ids()[0] === ids()[1], ids()[1] === ids()[2]]).toEqual([true, false]);
});

const soon = '2999-01-08T10:00';
const reason = '一些具体的原因';
const proposal = { id: 9, status: 'pending', refundAmount: '30' };

test.each<[DetailAction, object, Partial<DetailInputs>, path: string, body: object | undefined, notice: string]>([
  ['confirm', {}, {}, 'confirm', undefined, '预约已确认'],
  [
    'reject',
    { paymentStatus: 1 },
    { rejectCode: 'other', rejectReason: ` ${reason} `, isAgreed: true },
    'reject',
    { reasonCode: 'other', reason },
    '预约已拒绝，服务端已进入退款处理',
  ],
  [
    'propose_reschedule',
    {},
    { newTime: soon, rescheduleReason: reason },
    'reschedule',
    { proposedExpectedTime: soon, reason },
    '改期提议已提交',
  ],
  ['withdraw_reschedule', { rescheduleFromStatus: 'confirmed' }, {}, 'reschedule/withdraw', undefined, '预约恢复为「履约中」'],
  ['extend_accept', { acceptExtension: { extraDays: 3 } }, {}, 'accept/extend', {}, '验收期已延长 3 天'],
  ['review', {}, { rating: '4', review: ' ' }, 'review', { rating: 4 }, '评价已写入'],
  ['cancel', { paymentStatus: 0 }, { cancelReason: reason }, 'cancel', { reason }, '未支付预约已取消'],
  ['overdue_cancel', {}, { isAgreed: true }, 'overdue-cancel', { reasonCode: 'overdue_cancel' }, '服务者已超过当前时限'],
  ['terminate', {}, { terminateReason: reason, isAgreed: true }, 'terminate', { reason }, '按 ¥100 发起全额退款'],
  [
    'propose_refund',
    {},
    { refundAmount: '30', refundReason: reason },
    'negotiation',
    { refundAmount: 30, reason },
    '协商退款提议已提交：退还需求方 ¥30、结算给服务者 ¥70。对方在答复期内同意后才会执行。',
  ],
  ['accept_refund_proposal', { negotiation: proposal }, { isAgreed: true }, 'negotiation/9/accept', {}, '退还需求方 ¥30、结算给服务者 ¥70'],
  ['reject_refund_proposal', { negotiation: proposal }, { refundRefusal: reason }, 'negotiation/9/reject', { reason }, '已不同意'],
  [
    'invite_members',
    {},
    { friendIds: ['2048'], typedIds: '1024，2048 abc 1024' },
    'invitations',
    { inviteeUserIds: ['2048', '1024'] },
    '受理 2 条',
  ],
])('%s sends what was chosen, and says what it did', async (action, row, inputs, path, body, notice) => {
  const detail = { viewerRole: 'requester', workflowState: 'confirmed', allowedActions: [action], paymentAmount: '100', ...row };
  const { controller, writes } = await openAppointment(detail, { invited: [1, 2] });
  controller.edit(inputs);
  expect([await controller.perform(action), controller.getState().error]).toEqual([true, '']);
  expect(writes()[0]?.path).toMatch(new RegExp(`/appointment/1024/${path}$`));
  expect(writes()[0]?.body).toBe(body === undefined ? '' : JSON.stringify(body));
  expect(controller.getState().notice).toContain(notice);
});

test.each<[DetailAction, Partial<DetailInputs>, string]>([
  ['reject', { rejectReason: '短' }, '请选择拒绝原因。'],
  ['terminate', { isAgreed: true }, '请至少填写 5 个字说明无法继续履约的原因。'],
  ['propose_reschedule', { newTime: '2020-01-01T10:00' }, '新预约时间必须晚于当前时间。'],
  ['accept_reschedule', {}, '提议的新时间已经过去，请拒绝本次改期，再与服务者另约时间。'],
  ['propose_refund', { refundAmount: '0' }, '请填写大于 0 的退款金额；不需要退款时直接验收即可。'],
  ['propose_refund', { refundAmount: '12.345' }, '退款金额最多保留两位小数。'],
  ['propose_refund', { refundAmount: '1e1' }, '退款金额最多保留两位小数。'],
  ['propose_refund', { refundAmount: '100.01' }, '退款金额不能超过实付的 ¥100。'],
  ['cancel', { cancelReason: reason }, '请确认已了解退款需要经过支付渠道和平台账务核对。'],
  ['accept_refund_proposal', { isAgreed: true }, '还没有读到退款与结算金额，请稍后重试。'],
  ['invite_members', { typedIds: 'abc' }, '请至少选择一位好友，或填写一个数字用户 ID。'],
])('%s with %j is not sent: %s', async (action, inputs, missing) => {
  const proposed = { negotiation: { id: 9 }, proposedExpectedTime: '2020-01-01 10:00' };
  const detail = { allowedActions: [action], paymentAmount: '100', paymentStatus: 1, ...proposed };
  const { controller, writes } = await openAppointment({ viewerRole: 'provider', workflowState: 'delivered', ...detail });
  controller.edit(inputs);
  expect([controller.missing(action), await controller.perform(action), writes()]).toEqual([missing, false, []]);
});

test.each<[DetailAction, object, object]>([
  ['accept_reschedule', { proposedExpectedTime: '2999-05-02 10:00' }, { proposedExpectedTime: '2999-06-30 22:00' }],
  ['accept_refund_proposal', { negotiation: proposal }, { negotiation: { ...proposal, id: 10, refundAmount: '90' } }],
  ['cancel', { workflowVersion: 3 }, { workflowVersion: 4 }],
])('who reads one thing in the dialog of %s has not agreed to what takes its place', async (action, before, after) => {
  const detail = { viewerRole: 'requester', workflowState: 'delivered', allowedActions: [action], paymentAmount: '100' };
  const { controller, service, writes } = await openAppointment({ ...detail, ...before });
  const agreed = { isAgreed: true, cancelReason: reason };
  controller.edit({ decision: { action }, ...agreed });
  service.detail = { ...detail, ...after };
  expect([await controller.perform(action), writes()]).toEqual([false, []]);
  expect(controller.getState()).toMatchObject({ moved: 'unseen', error: expect.stringMatching(/^内容已有变化/) });
  controller.adopt({ isAgreed: false });
  controller.edit(agreed);
  expect([await controller.perform(action), writes().length]).toEqual([true, 1]);
});

test('a dialog whose action is over says so', async () => {
  const { controller, service, writes } = await openAppointment({ allowedActions: ['withdraw_reschedule'] });
  controller.edit({ decision: { action: 'withdraw_reschedule' } });
  service.detail = { workflowState: 'confirmed' };
  await controller.refresh();
  controller.adopt();
  expect(controller.missing('withdraw_reschedule')).toMatch(/^当前状态已不能进行此操作/);
  expect([await controller.perform('withdraw_reschedule'), writes(), controller.getState().error]).toEqual([
    false,
    [],
    controller.missing('withdraw_reschedule'),
  ]);
});

test('a settlement that was asked for stays, whether or not the appointment brings its own', async () => {
  const calls = serve(({ path }) => {
    const isSettlement = path.endsWith('/settlement');
    return json({ code: 0, data: isSettlement ? { providerAmount: '95' } : { status: 'completed', allowedActions: ['view_settlement'] } });
  });
  const controller = createAppointmentController('1024');
  await controller.refresh();
  expect(controller.getState().data?.settlement).toBeUndefined();
  await controller.perform('view_settlement');
  expect(controller.getState()).toMatchObject({ notice: '已从服务端刷新结算凭证。', data: { settlement: { providerAmount: '95' } } });
  expect(calls.every(({ method }) => method === 'GET')).toBe(true);
});

test('an appointment of others reads as none', async () => {
  serve(() => json({ code: 0, data: null }));
  const controller = createAppointmentController('1024');
  await controller.refresh();
  expect(controller.getState().readError).toBe('预约不存在，或当前账号不是该预约参与方。');
});

test.each<[string, Partial<DetailInputs>, 'unseen' | undefined]>([
  ['is being written on the page', { supplement: '请补上第三页' }, 'unseen'],
  ['is being decided in a dialog', { decision: { action: 'propose_refund' }, refundReason: '只完成了一半' }, 'unseen'],
  ['was written in a dialog that is closed again', { refundReason: '只完成了一半' }, undefined],
  ['was written for what is over', { deliveryNote: '另一窗口里的交付' }, undefined],
])('a newer delivery and what %s', async (_name, typed, moved) => {
  const { controller, service } = await openAppointment({ ...delivered, currentDeliveryVersion: 1 });
  controller.edit(typed);
  service.detail = { ...delivered, currentDeliveryVersion: 2 };
  await controller.refresh();
  expect(controller.getState().moved).toBe(moved);
});
