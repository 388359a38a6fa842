import { expect, test } from 'vitest';
import type { TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { lost, openAccount } from '#web/features/task-publish/testAccount.ts';
import { filledDraft } from '#web/features/task-publish/testPublish.ts';
import { createSubmissionController } from './submissionController.ts';

const createForm = { ...filledDraft, budget: '1000', difficultyLevel: 'medium', clientMemo: '' };
const session = { createForm, launch: { inputBody: filledDraft.goal, thinkingDepth: 'medium' } };
const draft: TaskPublishDraft = { ...filledDraft, budget: '1000' };
const market = { taskMode: 'market', publishVisibility: 'market', budgetAmount: 1000 };

async function openController(taskState = 'draft', task = {}, fields = {}) {
  const account = openAccount({ ...session, ...fields });
  Object.assign(account, { taskState, task: { ...market, ...task } });
  const controller = createSubmissionController({ sessionId: '5', taskId: '20' });
  await controller.read();
  return { account, controller, submit: (changes = {}) => controller.submit({ ...draft, ...changes }, () => undefined) };
}

const generation = (state: string, updatedAt = '1') => ({ publishGeneration: { state, updatedAt } });
const withdrawn = { publishReviewStatus: 0, latestReview: { id: 3, reviewStatus: 5, rejectReason: '发布者撤回审核：预算要改' } };
const approved = { publishReviewStatus: 2, reviewVerified: 1, paymentStatus: 0 };

test.each([
  ['validating', {}, 'ready'],
  ['pending_publish_review', generation('planning'), 'working'],
  ['pending_publish_review', generation('completed'), 'complete'],
  ['pending_publish_review', generation('failed'), 'failed'],
  ['pending_publish_review', generation('cancelled'), 'blocked'],
  ['pending_publish_review', {}, 'blocked'],
  ['pending_escrow', { ...generation('completed'), ...approved }, 'complete'],
  ['human_editing', { ...generation('completed'), ...withdrawn }, 'ready'],
  ['human_editing', { ...generation('completed'), publishReviewStatus: 3, latestReview: { id: 3, reviewStatus: 3 } }, 'ready'],
  ['human_editing', generation('completed'), 'blocked'],
])('a task in %s with %o is %s', async (state, task, phase) => {
  const { controller } = await openController(state, task);
  expect(controller.getState().phase).toBe(phase);
});

test.each([
  [{ taskMode: 'private_project' }, {}, {}, '内部项目请使用人工节点确认入口。'],
  [{}, {}, { createForm: { ...createForm, title: '', durationValue: '' } }, '账号稿件仍缺少：任务名称、截止日期或有效工期'],
  [{}, { budgetAmount: 999 }, {}, '输入预算与账号任务金额不一致。当前后台预算按整元保存，请返回任务信息填写整元预算并保存后再提交。'],
  [{ budget: '900' }, {}, {}, '本机预算尚未保存到账号。'],
  [{ deadline: '2027-02-01' }, {}, {}, '本机任务信息尚未保存到账号，请返回任务信息保存。'],
  [{ publishVisibility: 'private', inviteUserIds: '12,abc' }, {}, {}, '邀请名单须为最多50个用户编号，以逗号分隔。'],
])('a draft with %o, a task with %o and an account with %o are not submitted', async (changes, task, fields, text) => {
  const { account, controller, submit } = await openController('draft', task, fields);
  expect([await submit(changes), controller.getState().error, account.writes]).toEqual([false, text, []]);
  // What is missing can be mended at once.
  expect(controller.getState().phase).toBe('ready');
});

test('a task whose answer was lost is found in its review', async () => {
  const { account, controller, submit } = await openController();
  account.faults['POST submit-async'] = [{ after: true, answer: lost }];
  expect([await submit(), controller.getState().phase, account.writes]).toEqual([true, 'working', ['publish-visibility', 'submit-async']]);
});

test('a task that never arrived is sent again under its id, once the user has looked', async () => {
  const { account, controller, submit } = await openController();
  account.faults['POST submit-async'] = [{ answer: lost }];
  await submit();
  expect([controller.getState().phase, await submit(), await controller.recover()]).toEqual(['unknown', false, true]);
  expect([await submit(), new Set(account.idsOf('submit-async')).size]).toEqual([true, 1]);
});

test('failed work is begun again once, and an old failure tells nothing of it', async () => {
  const { account, controller } = await openController('pending_publish_review', generation('failed'));
  account.faults['POST retry'] = [{ answer: lost }];
  await controller.retry(() => undefined);
  expect(controller.getState()).toMatchObject({ phase: 'unknown', error: '重试回执未知；请重新读取，暂不重复提交。' });
  expect([await controller.recover(), await controller.retry(() => undefined), account.idsOf('retry').length]).toEqual([false, false, 1]);
  Object.assign(account.task, generation('failed', '2'));
  await controller.read();
  expect([controller.getState().phase, await controller.retry(() => undefined), controller.getState().phase]).toEqual([
    'failed',
    true,
    'working',
  ]);
});
