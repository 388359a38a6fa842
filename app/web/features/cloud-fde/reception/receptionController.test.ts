import { beforeEach, expect, test } from 'vitest';
import { toReception } from '#web/features/cloud-fde/fdeRecords.ts';
import type { ChatMessage } from '#web/features/messaging/chatMessages.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { tryLookAlikes } from '#web/testLookAlikes.ts';
import { json, serve } from '#web/testService.ts';
import { customerMessagesOf, receptionControllerOf, suggestProject, withoutRecalled } from './receptionController.ts';

/** All that matters of a message here. */
const say = (id: number, content: string, fields: object = {}) =>
  ({ id: String(id), senderId: '5', recalled: false, content, ...fields }) as ChatMessage;

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

test('a project is suggested out of the last six messages that the customer has not taken back', () => {
  const said = [
    ...[1, 2, 3, 4, 5, 6, 7, 8, 9].map((id) => say(id, id === 4 ? `${'长'.repeat(90)}\n细节` : `第 ${id} 句`)),
    say(10, '已撤回', { recalled: true }),
    say(11, '我来看看', { senderId: '7' }),
  ];
  const project = suggestProject(customerMessagesOf(said, toReception({ owner_id: '5' })));
  expect(project).toMatchObject({ title: '长'.repeat(80), sourceIds: '4,5,6,7,8,9', deliverables: '' });
  expect(project.goal).toContain('第 9 句');
  expect(suggestProject([])).toMatchObject({ title: '', sourceIds: '' });
});

test('what the customer takes back goes from the project, and what the provider has written stays', () => {
  const said = [say(1, '合并周报\n三家门店'), say(2, '密码是 1234'), say(3, '好')];
  const written = { ...suggestProject(said), deliverables: '一张表' };
  const edited = { ...written, goal: `${written.goal}\n\n好的，周一前` };
  const takeBack = (...ids: string[]) => said.map((message) => ({ ...message, recalled: ids.includes(message.id) }));
  expect(withoutRecalled(edited, takeBack())).toBe(edited);
  const rest = withoutRecalled(edited, takeBack('2', '3'));
  expect(rest).toMatchObject({ title: '合并周报', goal: '合并周报\n三家门店\n\n好的，周一前', deliverables: '一张表' });
  expect(JSON.stringify(rest)).not.toContain('1234');
  expect(withoutRecalled(rest, takeBack('1', '2', '3'))).toMatchObject({ title: '', goal: '好的，周一前' });
});

test('a project whose saving was lost is made once, and without what the customer has taken back', async () => {
  const service = { version: 3, cases: [] as object[], line: 'good' as 'good' | 'answers are lost' };
  const made = new Map<string, object>();
  const bodies: Record<string, unknown>[] = [];
  serve(({ method, body }) => {
    const reception = { owner_id: '5', isProvider: true, version: service.version, cases: service.cases };
    const isLost = service.line !== 'good';
    if (method === 'GET' && isLost) throw new TypeError('Failed to fetch');
    if (method === 'GET') return json({ code: 0, data: reception });
    const write = JSON.parse(body);
    bodies.push(write);
    const answer = made.get(write.requestId) ?? { caseId: String(90 + made.size) };
    made.set(write.requestId, answer);
    if (isLost) throw new TypeError('Failed to fetch');
    return json({ code: 0, data: answer });
  });
  const controller = receptionControllerOf('31');
  await controller.refresh();
  controller.edit({ title: '周报', goal: '自动汇总', deliverables: '一张表', acceptance: '一致', sourceIds: '1,2' });
  service.line = 'answers are lost';
  expect(await controller.organise([say(1, '甲')])).toBe('');
  expect(controller.getState()).toMatchObject({ draft: { title: '周报' }, error: expect.stringContaining('填写内容已保留') });
  service.line = 'good';
  // The other projects of the customer move the reception on.
  service.version = 4;
  await controller.refresh();
  expect(await receptionControllerOf('31').organise([say(1, '甲')])).toBe('90');
  expect([bodies[1], bodies[0]?.sourceMessageIds, made.size, controller.getState().draft.title]).toEqual([bodies[0], ['1'], 1, '']);
});

test('a project of the same title is not the one whose answer was lost', () => {
  let conversations = 50;
  return tryLookAlikes({
    made: { id: 90, title: '周报', goal: '自动汇总' },
    answer: (made, { path }) =>
      path.endsWith('/cases/90') ? made : { owner_id: '5', isProvider: true, cases: made ? [{ id: made.id, title: made.title }] : [] },
    async write() {
      conversations += 1;
      const controller = receptionControllerOf(String(conversations));
      await controller.refresh();
      controller.edit({ title: '周报', goal: '自动汇总', sourceIds: '1' });
      return (await controller.organise([say(1, '甲')])) === '90';
    },
  });
});

test.each([
  ['refuses', () => json({ code: 404, msg: '没有接待' }), {}],
  ['cannot be reached', () => json('', 502), undefined],
])('when the service %s, the bar knows whether to ask again', async (how, answer, data) => {
  serve(answer);
  const controller = receptionControllerOf(how);
  await controller.refresh();
  expect(controller.getState().data).toEqual(data);
});
