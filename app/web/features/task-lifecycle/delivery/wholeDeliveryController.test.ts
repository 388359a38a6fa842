import { beforeEach, expect, test } from 'vitest';
import { currentUserId, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { testCommand } from '#web/testCommand.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { createWholeDeliveryController } from './wholeDeliveryController.ts';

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

async function openController() {
  const controller = createWholeDeliveryController('9001');
  await controller.refresh();
  return controller;
}

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

test('whatever happens on the way, a whole is delivered once and said to be so only when read back', () =>
  testCommand(
    {
      open() {
        const controller = createWholeDeliveryController('9001');
        const held = () => controller.getState().held;
        return {
          ...controller,
          check: controller.refresh,
          // A submission is known by its words alone.
          getState: () => ({
            ...controller.getState(),
            held: held() && { requestId: held()?.payload.content ?? '', receipt: held()?.receipt },
          }),
          async discard() {
            const shown = held();
            if (shown) await controller.discard(shown);
          },
        };
      },
      async begin(controller) {
        await controller.refresh();
        controller.edit({ content: `交付 ${crypto.randomUUID()}` });
        await controller.submit();
      },
      nameOf: ({ body }) => JSON.parse(body).content,
      isSingle: true,
      isFoundByReceipt: true,
      shownDone: (controller) => controller.getState().confirmed?.payload.content,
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
  const controller = await openController();
  controller.edit({ content: ' 第一稿 ' });
  await controller.submit();
  await controller.resume();
  const first = { content: '第一稿', expectedSubmitVersion: 0 };
  expect([bodies(), controller.getState().held?.payload]).toEqual([[first, first], first]);

  // The same words stand there now, but who knows who has sent them.
  whole = submitted('第一稿', 1, 3);
  await controller.refresh();
  expect([controller.canResume(), controller.getState().notice]).toEqual([false, '']);
  await controller.resume();
  expect(bodies()).toHaveLength(2);
  const { held } = controller.getState();
  if (held) await controller.discard(held);
  expect(controller.getState()).toMatchObject({ held: undefined, draft: { version: 1, content: ' 第一稿 ' } });
  expect(controller.missing()).toBe('');
});

test.each([
  ['a task with nodes', {}, { nodeCount: 2 }, '此任务按节点履约，请从正式节点提交交付'],
  ['a task that nobody may deliver yet', { isWholeDelivery: false }, {}, '服务端尚未开放整单交付资格，请先核对发布审核、托管与承接状态'],
  ["somebody else's task", { providerUserId: '8' }, {}, '只有任务发布方与当前整单承接方可查看正式交付'],
  ['a version without a record', { submitNo: 2 }, {}, '整单版本或记录无效'],
])('%s opens no controller', async (_name, whole, fields, readError) => {
  serve((call) => json({ code: 0, data: answerFor(call, { ...free, ...whole }, fields) }));
  expect((await openController()).getState()).toMatchObject({ readError });
});

test.each([
  ['', true],
  ['withdrawn', true],
  ['evidence_collecting', false],
  ['decided', false],
])('a dispute that is "%s" leaves the provider free to deliver: %s', async (disputeState, isFree) => {
  serve((call) => json({ code: 0, data: answerFor(call, { ...free, disputeState }) }));
  const controller = await openController();
  controller.edit({ content: '第一稿' });
  expect(controller.getState().draft?.content).toBe(isFree ? '第一稿' : '');
});
