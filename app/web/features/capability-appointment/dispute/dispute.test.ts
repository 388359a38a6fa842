import { beforeEach, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { tryLookAlikes } from '#web/testLookAlikes.ts';
import { json, serve } from '#web/testService.ts';
import { createAppointmentDisputeController, isComplete, isDisputeAddress } from './appointmentDisputeController.ts';

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

const draft = { reason: ' 交付缺少约定的一半内容 ', remark: ' ', address: '' };

test.each([
  ['', true],
  [' HTTPS://example.com/a.pdf ', true],
  ['http://example.com/a.pdf', false],
  ['https://example.com/a b.pdf', false],
  ['https://', false],
])('the evidence address "%s"', (address, isTaken) => {
  expect(isDisputeAddress(address)).toBe(isTaken);
  expect(isComplete({ ...draft, address })).toBe(isTaken);
});

/** An appointment that can be disputed, on a service that answers the creation as given. */
async function open(create: () => Response | Promise<Response>) {
  let appointment: object = { allowedActions: ['open_dispute'] };
  const calls = serve(({ method }) => (method === 'GET' ? json({ code: 0, data: appointment }) : create()));
  const dispute = createAppointmentDisputeController('5');
  await dispute.refresh();
  return {
    dispute,
    show: (row: object) => {
      appointment = row;
    },
    sent: () => calls.filter(({ method }) => method === 'POST'),
  };
}

test('a dispute is sent with what was written, and only once there is a reason', async () => {
  const { dispute, sent } = await open(() => json({ code: 0, data: 12 }));
  expect(await dispute.create({ ...draft, reason: ' 只有九个字的原因 ' })).toBe('');
  expect(await dispute.create(draft)).toBe('12');
  expect(await dispute.create({ ...draft, remark: '谈过两次', address: ' https://a.b/c ' })).toBe('12');
  const body = { businessType: 'capability_appointment', appointmentId: '5', reason: '交付缺少约定的一半内容' };
  expect(sent().map((call) => JSON.parse(call.body))).toEqual([body, { ...body, remark: '谈过两次', evidenceUrls: ['https://a.b/c'] }]);
});

test('a dispute whose answer was lost is sent again under its id, as long as it says the same', async () => {
  const { dispute, sent } = await open(() => Promise.reject(new TypeError()));
  await dispute.create(draft);
  expect(dispute.getState().outcome?.text).toMatch(/结果未确认；内容不变再次提交，不会重复创建争议。$/);
  await dispute.create({ ...draft, reason: draft.reason.trim() });
  await dispute.create({ ...draft, remark: '谈过两次' });
  const [first, same, other] = sent().map(({ headers }) => headers.get('X-Request-Id'));
  expect([same === first, other === first]).toEqual([true, false]);
});

test('a dispute that was created behind an error is found at the appointment', async () => {
  const { dispute, show } = await open(() => {
    show({ activeDisputeId: 12 });
    return json({ msg: 'Bad gateway' }, 502);
  });
  expect(await dispute.create(draft)).toBe('');
  expect(dispute.getState().data?.activeDisputeId).toBe('12');
});

test.each([
  ['无权操作该预约状态', '参与方门禁未通过：无权操作该预约状态'],
  ['支付尚未锁定', '当前预约不可创建争议：支付尚未锁定'],
  ['请稍后再试', '请稍后再试'],
])('the refusal "%s"', async (msg, text) => {
  const { dispute } = await open(() => json({ code: 409, msg }));
  await dispute.create(draft);
  expect(dispute.getState().outcome?.text).toBe(text);
});

test('a dispute of the other side is not the one whose answer was lost', () =>
  tryLookAlikes({
    made: { disputeId: 12, ownerUserId: 7, reason: '交付缺少约定的一半内容', remark: '谈过两次' },
    isSingle: true,
    answer: (opened, { path }) =>
      path.endsWith('/dispute/12') ? opened : { allowedActions: opened ? [] : ['open_dispute'], activeDisputeId: opened && 12 },
    async write() {
      const dispute = createAppointmentDisputeController('5');
      await dispute.refresh();
      return (await dispute.create({ ...draft, remark: '谈过两次' })) !== '';
    },
  }));
