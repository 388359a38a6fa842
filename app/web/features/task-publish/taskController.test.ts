import { beforeEach, expect, test } from 'vitest';
import { type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { type Call, type Failures, json, serveUnlessFailing } from '#web/testService.ts';
import { toPublishSession } from './publishRecords.ts';
import { createTaskController } from './taskController.ts';
import { draftOfController, isPlanConfirmed } from './taskControllerState.ts';
import { createBlankTaskPublishDraft } from './taskDraft.ts';
import { filledDraft } from './testPublish.ts';

beforeEach(() => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' }));

const lost = () => Promise.reject(new TypeError('Failed to fetch'));
const confirmed = { planMarkdown: '方案', humanConfirmationStatus: 'confirmed' };

/** The publish service in a few lines. `fail` answers in its place, before or after the write has taken effect. */
function openService(session?: Row) {
  const service = {
    session: session && { sessionId: 5, taskId: 20, publishRevision: 1, launch: {}, createForm: {}, ...session },
    fail: {} as Failures,
    writes: [] as string[],
    /** What the assistant makes of the next words. */
    understood: {} as Row,
    readiness: undefined as Row | undefined,
  };
  const put = (fields: Row, answer?: unknown) => {
    const publishRevision = Number(service.session?.publishRevision ?? 0) + 1;
    service.session = { sessionId: 5, taskId: 20, launch: {}, createForm: {}, ...service.session, ...fields, publishRevision };
    return answer;
  };
  const write: Record<string, (body: Row) => unknown> = {
    ensure: () => put({ createForm: { priority: 'normal' } }, { sessionId: 5 }),
    launch: (launch) => put({ launch }, { ok: true }),
    create: (createForm) => put({ createForm }),
    confirm: () => put({ solutionPlan: { ...confirmed, humanConfirmationStatus: 'revision_requested' } }),
    turns: () => put({ createForm: { ...recordOrEmpty(service.session?.createForm), ...service.understood } }, { turnId: 't1' }),
    analyze: () => put({}, { sessionId: 5 }),
  };
  const reads: Record<string, unknown> = {
    t1: { status: 'completed' },
    detail: { id: 20, ownerUserId: 7, workflowState: session?.taskState ?? 'draft' },
  };
  const answer = ({ method, body }: Call, step: string) => {
    if (step === 'stream')
      return new Response(`event: turn_done\ndata: ${JSON.stringify({ activeBundle: service.session, readiness: service.readiness })}\n\n`);
    if (method === 'GET') return json({ code: 0, data: reads[step] ?? service.session });
    service.writes.push(step);
    return json({ code: 0, data: write[step]?.(JSON.parse(body || '{}')) });
  };
  serveUnlessFailing(service.fail, answer);
  return service;
}

async function openController(draft = createBlankTaskPublishDraft()) {
  const controller = createTaskController(draft);
  await controller.load();
  return controller;
}

test('the first save begins a session, and counts once the account shows all of it', async () => {
  const service = openService();
  const controller = await openController(filledDraft);
  expect([controller.getState().session, controller.isEdited()]).toEqual([undefined, true]);
  await controller.save('market');
  expect(service.writes).toEqual(['ensure', 'launch', 'create']);
  expect(service.session?.createForm).toMatchObject({ title: filledDraft.title, budget: '1000.50' });
  expect(controller.getState()).toMatchObject({ error: '', notice: '草稿已保存到账号，已重新读取确认。任务尚未发布。' });
  expect(controller.isEdited()).toBe(false);
});

test('a talk can begin before there is a session', async () => {
  const service = openService();
  const controller = await openController();
  service.understood = { title: '官网', goal: '做一个官网' };
  controller.setPrompt('做一个官网');
  await controller.sendTurn();
  expect([service.writes, controller.getState().error, controller.getState().form.title]).toEqual([['ensure', 'turns'], '', '官网']);
});

test('what was typed in the form survives a talk and a reload, and what the talk has settled is there too', async () => {
  const service = openService({ createForm: { title: '翻译', goal: '600 个商品' } });
  const controller = await openController();
  controller.edit({ criteria: '抽检 60 条' });
  controller.setPrompt('预算 900 元');
  service.understood = { budget: '900' };
  await controller.sendTurn();
  expect(controller.getState()).toMatchObject({ prompt: '', error: '', form: { title: '翻译', budget: '900', criteria: '抽检 60 条' } });

  const again = await openController({ ...createBlankTaskPublishDraft(), ...draftOfController(controller.getState()) });
  expect(again.getState()).toMatchObject({ phase: 'ready', form: { budget: '900', criteria: '抽检 60 条' } });
  await again.save('market');
  expect(service.session?.createForm).toMatchObject({ title: '翻译', budget: '900', criteria: '抽检 60 条' });
});

test('what was still missing before the last words says nothing of them when their answer is lost', async () => {
  const service = openService({});
  const controller = await openController();
  service.readiness = { riskLevel: 'yellow', readinessScore: 60 };
  await controller.sendTurn('做一个官网');
  expect(controller.getState().readiness).toMatchObject({ readinessScore: 60 });
  service.fail.turns = { after: true, answer: lost };
  await controller.sendTurn('预算 900 元');
  expect(controller.getState().readiness).toBeUndefined();
});

test('an amount that was typed in another way than the account writes it is no change of the user’s', async () => {
  const service = openService();
  const controller = await openController(filledDraft);
  await controller.save('market');
  service.understood = { budget: '1200' };
  await controller.sendTurn('预算：1200元');
  expect(controller.getState()).toMatchObject({ phase: 'ready', error: '', form: { budget: '1200', criteria: filledDraft.criteria } });
});

test.each([
  ['arrived', true, '草稿已保存到账号，已重新读取确认。任务尚未发布。', false],
  ['never arrived', false, '尚未确认完整保存结果，输入已保留。请核对后再次保存。', true],
])('a save without an answer that %s is settled by reading, and never blocks the next one', async (_name, after, text, isEdited) => {
  const service = openService({});
  const controller = await openController(filledDraft);
  service.fail.create = { after, answer: lost };
  await controller.save('market');
  expect(controller.getState()).toMatchObject({ phase: 'unread', form: { title: filledDraft.title } });
  await controller.load();
  expect([controller.getState().notice + controller.getState().error, controller.isEdited()]).toEqual([text, isEdited]);
  await controller.save('market');
  expect([controller.getState().error, service.session?.createForm]).toEqual(['', expect.objectContaining({ title: filledDraft.title })]);
});

test('a refused reading after a save is no refusal of the save', async () => {
  const service = openService({});
  const controller = await openController(filledDraft);
  service.fail.create = {
    after: true,
    answer: () => {
      service.fail.active = { answer: () => json({ code: 429, msg: '操作太频繁' }) };
      return json({ code: 0 });
    },
  };
  await controller.save('market');
  expect(controller.getState()).toMatchObject({ phase: 'unread', error: '操作太频繁' });
  await controller.load();
  expect(controller.getState().notice).toContain('草稿已保存到账号');
});

test('what another window has saved is not overwritten unseen', async () => {
  const service = openService({ createForm: { title: '翻译', goal: '目标' } });
  const controller = await openController();
  controller.edit({ title: '商品翻译' });
  service.session = { sessionId: 5, taskId: 20, publishRevision: 8, launch: {}, createForm: { title: '校对', goal: '目标' } };
  await controller.save('market');
  expect([service.writes, controller.getState().phase, controller.getState().form.title]).toEqual([[], 'conflict', '商品翻译']);
  await controller.choose('mine');
  await controller.save('market');
  expect(service.session?.createForm).toMatchObject({ title: '商品翻译' });
});

test('a card that hands over the session brings what another window has saved, and the next save does not take it back', async () => {
  const service = openService({ createForm: { title: '翻译', budget: '100' } });
  const controller = await openController();
  controller.edit({ title: '商品翻译' });
  service.session = { sessionId: 5, taskId: 20, publishRevision: 8, launch: {}, createForm: { title: '翻译', budget: '900' } };
  controller.takeSession(toPublishSession(service.session));
  await controller.save('market');
  expect(service.session?.createForm).toMatchObject({ title: '商品翻译', budget: '900' });
});

test('a plan is no longer confirmed once a taker could rely on something else, also while the account does not know it', async () => {
  const service = openService({ solutionPlan: confirmed, createForm: { title: '翻译', goal: '目标', budget: '100' } });
  const controller = await openController();
  expect(isPlanConfirmed(controller.getState())).toBe(true);
  // The same amount is no change.
  service.understood = { budget: '100.00' };
  await controller.sendTurn('换个说法');
  expect([service.writes, isPlanConfirmed(controller.getState())]).toEqual([['turns'], true]);

  service.understood = { budget: '900' };
  service.fail.confirm = { answer: lost };
  await controller.sendTurn('预算：900元');
  expect(service).toMatchObject({ session: { solutionPlan: confirmed } });
  expect(isPlanConfirmed(controller.getState())).toBe(false);
  // Also by a page that is opened anew.
  await openController({ ...createBlankTaskPublishDraft(), ...draftOfController(controller.getState()) });
  expect(service).toMatchObject({ session: { solutionPlan: { humanConfirmationStatus: 'revision_requested' } } });
});

test('a plan is taken back before the form that it was not confirmed for is saved', async () => {
  const service = openService({ solutionPlan: confirmed, createForm: { title: '翻译', goal: '目标', criteria: '抽检' } });
  const controller = await openController();
  controller.edit({ criteria: '逐条检查' });
  service.fail.confirm = { answer: lost };
  await controller.save('market');
  expect(service.session).toMatchObject({ solutionPlan: confirmed, createForm: { criteria: '抽检' } });
  await controller.load();
  await controller.save('market');
  expect([controller.getState().error, service.session]).toMatchObject([
    '',
    { solutionPlan: { humanConfirmationStatus: 'revision_requested' }, createForm: { criteria: '逐条检查' } },
  ]);
});

const notFound = () => json({ code: 404, msg: '接口不存在' });

test('words go out once, whichever way the service takes them', async () => {
  const service = openService({});
  const controller = await openController();
  service.fail.turns = { answer: notFound };
  await controller.sendTurn('做一个官网');
  service.fail.stream = { answer: notFound };
  await controller.sendTurn('预算 900 元');
  expect(service.writes).toEqual(['analyze', 'turns']);
});

test('a task that has gone on to its review is not written any more, and what was typed stays', async () => {
  const service = openService({ taskState: 'pending_publish_review' });
  const controller = await openController(filledDraft);
  await controller.save('market');
  expect(service.writes).toEqual([]);
  expect(controller.getState()).toMatchObject({
    phase: 'ready',
    error: '任务已进入审核或后续流程，不能修改发布资料。',
    form: { title: filledDraft.title },
  });
});

test('another session is not taken for this one', async () => {
  const service = openService({ createForm: { title: '翻译' } });
  const controller = await openController();
  controller.setPrompt('预算 900 元');
  service.session = { sessionId: 6, taskId: 21, publishRevision: 1, launch: {}, createForm: { title: '官网' } };
  await controller.sendTurn();
  expect(controller.getState()).toMatchObject({
    error: '活动会话已变化，输入已保留；请返回入口明确选择草稿。',
    prompt: '预算 900 元',
    form: { title: '翻译' },
  });
  expect(service.writes).toEqual([]);
});
