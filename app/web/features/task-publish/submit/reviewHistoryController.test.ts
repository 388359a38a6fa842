import { beforeEach, expect, test } from 'vitest';
import { currentUserId, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { testCommand } from '#web/testCommand.ts';
import { json, serve } from '#web/testService.ts';
import { createReviewHistoryController, reviewLabel } from './reviewHistoryController.ts';

const taskId = '20';
const waiting = { id: 5, taskId, submitNo: 1, reviewStatus: 1 };
const withdrawnFor = (reason: string) => ({ ...waiting, reviewStatus: 5, rejectReason: `发布者撤回审核：${reason}` });

/** The task of the signed-in user with this review, as its two readings tell of it. */
function answerTo(path: string, review: object, task: object = {}) {
  if (path.endsWith('/history')) return [review];
  const underReview = { workflowState: 'pending_publish_review', publishReviewStatus: 1, paymentStatus: 0 };
  return { id: taskId, ownerUserId: currentUserId(), ...underReview, reviewHistory: [review], ...task };
}
const editable = { workflowState: 'human_editing', publishReviewStatus: 0 };

test('whatever happens on the way, a task is withdrawn once, and shown as withdrawn only when read back', () =>
  testCommand(
    {
      isSingle: true,
      open: () => createReviewHistoryController(taskId),
      async begin(history, choice) {
        await history.refresh();
        await history.withdraw(`原因${choice}`);
      },
      shownDone: (history) => history.getState().confirmed?.requestId,
      receipt: () => undefined,
      records: ([effect], { path }) =>
        effect ? answerTo(path, withdrawnFor(JSON.parse(effect.call.body).reason), editable) : answerTo(path, waiting),
    },
    { numRuns: 100 },
  ));

beforeEach(() => {
  localStorage.clear();
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
});

/** A withdrawal whose answer is lost, and what is seen afterwards. */
test.each([
  ['its own end', withdrawnFor('预算要改'), editable, '已独立回读确认撤回。此任务可继续编辑，原节点保留。', true],
  ['a later submission', withdrawnFor('预算要改'), {}, '撤回已确认。此任务其后已重新提交。', true],
  ['another decision', { ...waiting, reviewStatus: 2 }, {}, '这次审核已有其他结果，撤回没有生效。请核对审核记录。', false],
  ['a withdrawal for another reason', withdrawnFor('别的'), editable, '这次审核已有其他结果，撤回没有生效。请核对审核记录。', false],
  ['the same open review', waiting, {}, '', false],
])('a withdrawal without an answer ends with %s', async (_name, review, task, notice, isConfirmed) => {
  let isSent = false;
  serve(({ path, method }) => {
    if (method === 'POST') {
      isSent = true;
      throw new TypeError('Failed to fetch');
    }
    return json({ code: 0, data: isSent ? answerTo(path, review, task) : answerTo(path, waiting) });
  });
  const history = createReviewHistoryController(taskId);
  await history.refresh();
  await history.withdraw(' 预算要改 ');
  const state = history.getState();
  expect([state.notice, state.confirmed !== undefined, state.held === undefined]).toEqual([notice, isConfirmed, notice !== '']);
});

test.each([
  ['approved already', { ...waiting, reviewStatus: 2 }, { publishReviewStatus: 2 }],
  ['paid for', waiting, { paymentStatus: 1 }],
  ['told of differently by its two readings', waiting, { reviewHistory: [] }],
  ["somebody else's", waiting, { ownerUserId: 8 }],
])('a task that is %s is not withdrawn', async (_name, review, task) => {
  const calls = serve(({ path }) => json({ code: 0, data: answerTo(path, review, task) }));
  const history = createReviewHistoryController(taskId);
  await history.refresh();
  await history.withdraw('预算要改');
  expect(calls.filter(({ method }) => method === 'POST')).toEqual([]);
});

test('a review that begins between the two readings of its task is shown', async () => {
  serve(({ path }, count) => json({ code: 0, data: answerTo(path, waiting, count === 1 ? { reviewHistory: [] } : {}) }));
  const history = createReviewHistoryController(taskId);
  await history.refresh();
  expect(history.getState()).toMatchObject({ readError: '', data: { reviews: [{ id: '5' }] } });
});

test('what was submitted anew meanwhile is not withdrawn unseen', async () => {
  let review = waiting;
  const calls = serve(({ path }) => json({ code: 0, data: answerTo(path, review) }));
  const history = createReviewHistoryController(taskId);
  await history.refresh();
  review = { ...waiting, id: 6 };
  await history.withdraw('预算要改');
  expect(history.getState()).toMatchObject({ error: '审核批次或任务状态已变化，请重新确认。', data: { reviews: [{ id: '6' }] } });
  expect(calls.some(({ method }) => method === 'POST')).toBe(false);
});

test.each([
  [5, '发布者撤回审核：改需求', '已撤回'],
  [5, '已提交新版本', '已失效'],
  [4, '', '重新送审'],
  [9, '', '状态待确认'],
])('a review with status %i and the reason "%s" is called %s', (reviewStatus, rejectReason, label) => {
  expect(reviewLabel({ id: '1', taskId, submitNo: 1, reviewTime: '', createTime: '', reviewerName: '', reviewStatus, rejectReason })).toBe(
    label,
  );
});
