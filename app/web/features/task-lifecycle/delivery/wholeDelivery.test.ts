import { beforeEach, expect, test } from 'vitest';
import { currentUserId, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { testCommand } from '#web/testCommand.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { createWholeDeliveryController } from './wholeDelivery.ts';

const free = { isWholeDelivery: true, viewerRole: 'provider', providerUserId: '7', state: 'claimed', canSubmit: true, submitNo: 0 };
const submitted = (content: string, submitNo = 1, status = 1) => ({
  ...free,
  ...(status === 3 ? {} : { state: 'submitted', canSubmit: false }),
  submitNo,
  submitContent: content,
  submissions: [{ submitNo, status }],
});
const answerFor = ({ path }: Call, wholeDelivery: object, fields: object = {}) =>
  path.endsWith('/terms')
    ? { taskId: '9001', whole: {} }
    : { taskId: '9001', taskWorkflowState: 'in_progress', nodeCount: 0, publisherUserId: '5', wholeDelivery, ...fields };

async function openDesk() {
  const desk = createWholeDeliveryController('9001');
  await desk.refresh();
  return desk;
}

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

test('whatever happens on the way, a whole is delivered once and said to be so only when read back', () =>
  testCommand(
    {
      open() {
        const desk = createWholeDeliveryController('9001');
        const held = () => desk.getState().held;
        return {
          ...desk,
          check: desk.refresh,
          // A submission is known by its words alone.
          getState: () => ({ ...desk.getState(), held: held() && { requestId: held()?.payload.content ?? '', receipt: held()?.receipt } }),
          async discard() {
            const shown = held();
            if (shown) await desk.discard(shown);
          },
        };
      },
      async begin(desk) {
        await desk.refresh();
        desk.edit({ content: `交付 ${crypto.randomUUID()}` });
        await desk.submit();
      },
      nameOf: ({ body }) => JSON.parse(body).content,
      isSingle: true,
      isFoundByReceipt: true,
      shownDone: (desk) => desk.getState().confirmed?.payload.content,
      receipt: () => ({ taskId: '9001', acceptanceId: '771', submitNo: 1 }),
      records([delivered], call) {
        const whole = delivered ? submitted(delivered.requestId) : free;
        return answerFor(call, { ...whole, providerUserId: currentUserId() });
      },
    },
    { numRuns: 200 },
  ));

test('a submission that got no answer goes out again as it was while its version stands, and never to a newer one', async () => {
  let whole: object = free;
  const posts = serve((call) => (call.method === 'POST' ? json({ code: 500 }) : json({ code: 0, data: answerFor(call, whole) })));
  const bodies = () => posts.filter(({ method }) => method === 'POST').map(({ body }) => JSON.parse(body));
  const desk = await openDesk();
  desk.edit({ content: ' 第一稿 ' });
  await desk.submit();
  await desk.resume();
  const first = { content: '第一稿', expectedSubmitVersion: 0 };
  expect([bodies(), desk.getState().held?.payload]).toEqual([[first, first], first]);

  // The same words stand there now, but who knows who has sent them.
  whole = submitted('第一稿', 1, 3);
  await desk.refresh();
  expect([desk.canResume(), desk.getState().notice]).toEqual([false, '']);
  await desk.resume();
  expect(bodies()).toHaveLength(2);
  const { held } = desk.getState();
  if (held) await desk.discard(held);
  expect(desk.getState()).toMatchObject({ held: undefined, draft: { version: 1, content: ' 第一稿 ' } });
  expect(desk.missing()).toBe('');
});

test.each([
  ['a task with nodes', {}, { nodeCount: 2 }, '此任务按节点履约，请从正式节点提交交付'],
  ['a task that nobody may deliver yet', { isWholeDelivery: false }, {}, '服务端尚未开放整单交付资格，请先核对发布审核、托管与承接状态'],
  ["somebody else's task", { providerUserId: '8' }, {}, '只有任务发布方与当前整单承接方可查看正式交付'],
  ['a version without a record', { submitNo: 2 }, {}, '整单版本或记录无效'],
])('%s opens no desk', async (_name, whole, fields, readError) => {
  serve((call) => json({ code: 0, data: answerFor(call, { ...free, ...whole }, fields) }));
  expect((await openDesk()).getState()).toMatchObject({ readError });
});

test.each([
  ['', true],
  ['withdrawn', true],
  ['evidence_collecting', false],
  ['decided', false],
])('a dispute that is "%s" leaves the provider free to deliver: %s', async (disputeState, isFree) => {
  serve((call) => json({ code: 0, data: answerFor(call, { ...free, disputeState }) }));
  const desk = await openDesk();
  desk.edit({ content: '第一稿' });
  expect(desk.getState().draft?.content).toBe(isFree ? '第一稿' : '');
});
