import { beforeEach, expect, test } from 'vitest';
import { toApprovedTask } from '#web/features/task-lifecycle/approvedTask.ts';
import { currentUserId, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { testCommand } from '#web/testCommand.ts';
import { json, serve } from '#web/testService.ts';
import { createApprovedEditController } from './approvedEditController.ts';
import { obstacleToEdit } from './approvedRules.ts';

const taskId = '20';
const hashOf = (version: number | string) => String(version).padStart(64, '0');

const node = { appNodeId: 3, title: '初稿', expectedOutput: '600 条', timeRequirement: '领取后 7 天内交付' };
const approvedEdit = {
  canEdit: true,
  allowedFields: ['title', 'description', 'acceptanceStandard'],
  allowedNodeFields: ['nodeTitle', 'expectedOutput', 'timeRequirement'],
  version: hashOf(1),
  contractFingerprint: hashOf('c'),
  contract: { taskId, budgetAmount: 1000, nodes: [{ nodeId: 3, seq: 1 }] },
};

const approved = (fields: object = {}, edit: object = {}) => ({
  id: taskId,
  ownerUserId: currentUserId(),
  title: '商品文案',
  description: '译成英文 ',
  acceptanceStandard: null,
  workflowState: 'escrow_paid',
  canEditApprovedTask: true,
  latestReview: { id: 5, submitNo: 1, reviewStatus: 2 },
  nodes: [node],
  approvedEdit: { ...approvedEdit, ...edit },
  ...fields,
});

/** The same task once it was submitted with these texts. */
function resubmitted(
  { nodes, expectedVersion: _version, ...texts }: { nodes: readonly (typeof node)[]; expectedVersion?: string },
  review = {},
) {
  const latestReview = { id: 6, submitNo: 2, reviewStatus: 4, ...review };
  return approved({ ...texts, nodes, workflowState: 'pending_publish_review', latestReview }, { canEdit: false, version: hashOf(2) });
}

interface Sent {
  readonly expectedVersion: string;
  readonly nodes: readonly { readonly nodeId: string; readonly nodeTitle: string }[];
}
const shownAs = ({ nodes, ...texts }: Sent, review = {}) =>
  resubmitted(
    { ...texts, nodes: nodes.map(({ nodeId, nodeTitle, ...rest }) => ({ ...node, ...rest, appNodeId: Number(nodeId), title: nodeTitle })) },
    review,
  );

test('whatever happens on the way, an edit takes effect once, and is shown as done only when read back', () =>
  testCommand(
    {
      isSingle: true,
      open() {
        const controller = createApprovedEditController(taskId);
        return { ...controller, check: controller.refresh };
      },
      async begin(controller, choice) {
        await controller.refresh();
        const { draft } = controller.getState();
        if (draft) controller.edit({ form: { ...draft.form, title: `第${choice}版` } });
        await controller.submit();
      },
      shownDone: (controller) => controller.getState().confirmed?.requestId,
      receipt: () => undefined,
      records: ([effect]) => (effect ? shownAs(JSON.parse(effect.call.body)) : approved()),
    },
    { numRuns: 100 },
  ));

beforeEach(() => {
  localStorage.clear();
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
});

test.each([
  ['can be edited', {}, {}, ''],
  ['was taken by somebody', {}, { canEdit: false, blockReason: '任务已被领取' }, '任务已被领取'],
  [
    'lets other fields be changed too',
    {},
    { allowedFields: ['title', 'description', 'acceptanceStandard', 'budget'] },
    '当前任务不允许修改已审内容。',
  ],
  ['has no trusted version', {}, { version: '1' }, '缺少可信的已审版本或履约快照，请重新读取。'],
  ['has a node that nobody agreed on', { nodes: [{ ...node, appNodeId: 4 }] }, {}, '正式节点与合同编号不一致。'],
  ['lacks a node', { nodes: [] }, {}, '正式节点列表不完整。'],
])('a task that %s', (_name, fields, edit, obstacle) => {
  expect(obstacleToEdit(toApprovedTask(approved(fields, edit)))).toBe(obstacle);
});

/** A service that loses the answer to the edit and shows `after` from then on. */
async function editUnanswered(after: (sent: Sent) => object) {
  let task: object = approved();
  const bodies: Sent[] = [];
  serve(({ method, body }) => {
    if (method === 'GET') return json({ code: 0, data: task });
    bodies.push(JSON.parse(body));
    task = after(JSON.parse(body));
    throw new TypeError('Failed to fetch');
  });
  const controller = createApprovedEditController(taskId);
  await controller.refresh();
  const { form } = controller.getState().draft ?? {};
  if (form) controller.edit({ form: { ...form, title: ' 商品文案（英文） ', description: '两周内 ' } });
  await controller.submit();
  return { controller, bodies };
}

test('an edit is sent with its version, names trimmed and longer texts as typed', async () => {
  const { bodies } = await editUnanswered(() => approved());
  expect(bodies).toEqual([
    {
      expectedVersion: hashOf(1),
      title: '商品文案（英文）',
      description: '两周内 ',
      acceptanceStandard: '',
      nodes: [{ nodeId: '3', nodeTitle: '初稿', expectedOutput: '600 条', timeRequirement: '领取后 7 天内交付' }],
    },
  ]);
});

test.each([
  ['under its new review', {}, true],
  ['approved again already', { reviewStatus: 2 }, true],
  ['submitted once more since', { id: 7, submitNo: 3 }, false],
  ['unchanged', { id: 5, submitNo: 1 }, false],
])('an edit without an answer is looked for: the task is %s', async (_name, review, isConfirmed) => {
  const { controller } = await editUnanswered((sent) => shownAs(sent, review));
  const { confirmed, held } = controller.getState();
  expect([confirmed !== undefined, held === undefined]).toEqual([isConfirmed, isConfirmed]);
  // Nobody is caught in it.
  if (held) await controller.discard(held);
  expect(controller.getState().held).toBeUndefined();
});

test('an edit is known again though the service has trimmed what was typed', async () => {
  const { controller } = await editUnanswered((sent) => ({ ...shownAs(sent), description: '两周内' }));
  expect(controller.getState()).toMatchObject({ held: undefined, confirmed: { payload: { description: '两周内 ' } } });
});

test('what was typed for an older version stays until the user takes the newer one, and then waits aside', async () => {
  let task = approved();
  const calls = serve(() => json({ code: 0, data: task }));
  const controller = createApprovedEditController(taskId);
  await controller.refresh();
  const form = controller.getState().draft?.form;
  if (form) controller.edit({ form: { ...form, title: '我的标题' } });
  task = approved({ description: '别处改的说明' }, { version: hashOf(2) });
  await controller.refresh();
  expect(controller.getState().draft).toMatchObject({
    base: { version: hashOf(2) },
    form: { title: '我的标题', description: '别处改的说明' },
  });
  task = approved({ title: '别处改的标题' }, { version: hashOf(3) });
  await controller.submit();
  expect(controller.getState()).toMatchObject({ error: '任务状态或版本已变化，本机修改保留。', draft: { form: { title: '我的标题' } } });
  expect(await controller.adoptLatest()).toBe(true);
  expect(controller.getState().draft?.form.title).toBe('别处改的标题');
  expect(localStorage.getItem('telvaro.approved-task-edit.7.20.backup')).toContain('我的标题');
  await controller.submit();
  expect(controller.getState().error).toBe('尚未修改文字内容。');
  expect(calls.some(({ method }) => method === 'POST')).toBe(false);
});
