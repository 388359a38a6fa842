import { expect, test } from 'vitest';
import { serverNodesToDraftNodes } from '#web/features/task-publish/nodes/nodeMapping.ts';
import type { TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { lost, openAccount, refusal } from '#web/features/task-publish/testAccount.ts';
import { filledDraft, publishSession, publishTask } from '#web/features/task-publish/testPublish.ts';
import { confirmLanded, confirmPayloadNodes, type NodeConfirmation } from './confirmedNodes.ts';
import { type ConfirmChoices, confirmChoicesOf, createNodeConfirmController } from './nodeConfirmController.ts';

const solutionPlan = { planMarkdown: '先整理，再翻译', humanConfirmationStatus: 'confirmed' };
const node = { nodeType: 'human', timeRequirement: '领取后 3 天内交付', difficultyScore: 3, allocatedAmount: '500.25' };
const nodeDrafts = [
  { ...node, id: 1, seq: 1, nodeTitle: '整理', expectedOutput: '中文表格', acceptanceCriteria: '抽检 60 条' },
  { ...node, id: 2, seq: 2, nodeTitle: '翻译', expectedOutput: '英文表格', dependsOnCsv: '1' },
];
const session = {
  createForm: { ...filledDraft, difficultyLevel: 'medium', clientMemo: '' },
  launch: { inputBody: filledDraft.goal, thinkingDepth: 'medium' },
  solutionPlan,
  nodeDrafts,
};
const draft: TaskPublishDraft = {
  ...filledDraft,
  planMarkdown: solutionPlan.planMarkdown,
  nodes: serverNodesToDraftNodes(publishSession({ nodeDrafts }).nodeDrafts),
};

async function openController(fields = {}) {
  const account = openAccount({ ...session, ...fields });
  const controller = createNodeConfirmController({ sessionId: '5', taskId: '20' });
  await controller.read();
  const confirm = (changes: Partial<TaskPublishDraft> = {}, choices: Partial<ConfirmChoices> = {}) => {
    const wanted = { ...draft, ...changes };
    return controller.confirm(wanted, { ...confirmChoicesOf(wanted, undefined), ...choices }, () => undefined);
  };
  return { account, controller, confirm };
}

test('confirmed nodes send the task to its review, which is told once the task shows them', async () => {
  const { account, controller, confirm } = await openController();
  expect(await confirm()).toBe(true);
  expect(controller.getState()).toMatchObject({ phase: 'complete', notice: '任务已提交，等待人工审核。', held: undefined });
  expect([account.writes, await confirm()]).toEqual([['publish-visibility', 'confirm'], false]);
});

test('nodes whose words end in blanks, as an assistant leaves them, are known again when the task shows them', async () => {
  const written = nodeDrafts.map((each) => ({ ...each, timeRequirement: `${each.timeRequirement}\n`, capabilityTags: ' 整理' }));
  const { controller, confirm } = await openController({ nodeDrafts: written });
  await confirm({ nodes: serverNodesToDraftNodes(publishSession({ nodeDrafts: written }).nodeDrafts) });
  expect(controller.getState()).toMatchObject({ phase: 'complete', held: undefined });
});

test.each(['before', 'while'])('a task that another window submits %s this one does is told as submitted', async (time) => {
  const { account, controller, confirm } = await openController();
  const submitElsewhere = () => {
    account.taskState = 'pending_publish_review';
    return refusal(500)();
  };
  if (time === 'before') submitElsewhere();
  else account.faults['POST publish-visibility'] = [{ answer: submitElsewhere }];
  await confirm();
  expect(controller.getState()).toMatchObject({ phase: 'complete', notice: '任务已提交，等待人工审核。', error: '' });
});

test.each<[string, Partial<TaskPublishDraft>, Partial<ConfirmChoices>, string]>([
  ['an unsaved plan', { planMarkdown: '另一份方案' }, {}, '请先保存并人工确认当前方案。'],
  ['an unsaved budget', { budget: '900' }, {}, '任务预算尚未与账号一致，请先保存。'],
  ['an unsaved remark', { publicRemark: '新备注' }, {}, '基础字段尚未与账号一致，请先返回任务信息保存。'],
  ['an older preview', {}, { expectedRevision: '0' }, '对话中的预览已过期，请重新读取后核对。'],
  ['unsaved nodes', { nodes: [] }, {}, '本机节点尚未保存到账号，请返回方案页保存。'],
  ['no invitee', { publishVisibility: 'private' }, {}, '受邀成员可见的市场任务至少邀请 1 人，请从好友中勾选或填写用户编号。'],
  ['an invitee who is no id', { publishVisibility: 'private' }, { inviteUserIds: '林沐' }, '邀请名单须为最多50个用户编号，以逗号分隔。'],
  ['a year and a day', {}, { delivery: 'whole', deliveryDays: '366' }, '整单交付时限须为1–365天。'],
  ['six rounds', {}, { revisionLimit: '6' }, '返工次数上限须为0–5。'],
])('%s is refused before anything is sent', async (_name, changes, choices, text) => {
  const { account, controller, confirm } = await openController();
  expect([await confirm(changes, choices), controller.getState().error, account.writes]).toEqual([false, text, []]);
});

test('a request that never arrived is sent again under its id, once the user has looked, and unchanged only', async () => {
  const { account, controller, confirm } = await openController();
  account.faults['PUT confirm'] = [{ answer: lost }];
  await confirm();
  expect([controller.getState().phase, await confirm()]).toEqual(['unknown', false]);

  expect(await controller.recover()).toBe(true);
  await confirm({}, { revisionLimit: '5' });
  expect(controller.getState()).toMatchObject({ phase: 'unknown', error: '未知确认不得修改发布内容后重试，请核对原请求。' });
  await controller.recover();
  expect([await confirm(), new Set(account.idsOf('confirm')).size]).toEqual([true, 1]);
});

test('an open request can be let go once the account has moved on, and the next one is another', async () => {
  const { account, controller, confirm } = await openController();
  account.faults['PUT confirm'] = [{ answer: lost }];
  await confirm();
  account.put({});
  expect([await controller.recover(), controller.getState().error]).toEqual([false, '账号状态或节点已变化，不能重试此确认；请只读核对。']);
  const { held } = controller.getState();
  expect(held && (await controller.discard(held))).toBe(true);
  expect([await confirm(), new Set(account.idsOf('confirm')).size]).toEqual([true, 2]);
});

test('a review that was decided before anybody looked ends the request that began it', async () => {
  const { account, controller, confirm } = await openController();
  const decide = () => {
    Object.assign(account, { taskState: 'human_editing' });
    Object.assign(account.task, { latestReview: { id: 9, reviewStatus: 3 } });
    return lost();
  };
  account.faults['PUT confirm'] = [{ after: true, answer: decide }];
  await confirm();
  expect(controller.getState()).toMatchObject({ phase: 'ready', held: undefined, notice: '上次提交的审核已有结果，请先核对审核记录。' });
});

test.each([
  [400, 'error'],
  [409, 'conflict'],
  [408, 'unknown'],
])('a refusal %i ends in the phase %s', async (code, phase) => {
  const { account, controller, confirm } = await openController();
  account.faults['PUT confirm'] = [{ answer: refusal(code) }];
  await confirm();
  expect(controller.getState()).toMatchObject({ phase, held: phase === 'unknown' ? expect.anything() : undefined });
});

const [first, second] = confirmPayloadNodes(publishSession({ nodeDrafts }).nodeDrafts, 'market');
const confirmation: NodeConfirmation = {
  requestId: 'r',
  sessionId: '5',
  taskId: '20',
  revision: '1',
  mode: 'market',
  visibility: 'market',
  invite: '',
  nodes: [first, second].flatMap((each) => each ?? []),
  terms: { revisionLimit: 2 },
};
const shown = {
  workflowState: 'pending_publish_review',
  revisionLimit: 2,
  nodes: [
    { ...first, title: '整理', nodeType: '人工', allocatedAmount: 500, allocatedAmountExact: 500.25, revisionLimit: 2 },
    { ...second, title: '翻译', dependsOn: [1], revisionLimit: 2 },
  ],
};
const whole = { ...confirmation, nodes: [], terms: { revisionLimit: 2, deliveryDays: 9 } };
const project: NodeConfirmation = { ...confirmation, mode: 'private_project', visibility: 'private', nodes: [], terms: undefined };
const running = { taskMode: 'private_project', publishVisibility: 'private', workflowState: 'in_progress' };

test.each<[string, object, NodeConfirmation, boolean]>([
  ['as it was confirmed', shown, confirmation, true],
  ['with another node', { ...shown, nodes: [shown.nodes[0], { ...shown.nodes[1], expectedOutput: '法文表格' }] }, confirmation, false],
  ['with a node less', { ...shown, nodes: shown.nodes.slice(1) }, confirmation, false],
  ['for others', { ...shown, publishVisibility: 'private' }, confirmation, false],
  ['for its invitees, in another order', { ...shown, inviteUserIds: '8, 12' }, { ...confirmation, invite: '12,8' }, true],
  ['for one invitee more', { ...shown, inviteUserIds: '8,9,12' }, { ...confirmation, invite: '12,8' }, false],
  ['on other terms', { ...shown, revisionLimit: 1 }, confirmation, false],
  ['still a draft', { ...shown, workflowState: 'human_editing' }, confirmation, false],
  ['to be delivered as a whole', { ...shown, deliveryDays: 9, nodes: [] }, whole, true],
  ['to be delivered as a whole, later', { ...shown, deliveryDays: 10, nodes: [] }, whole, false],
  ['a project that runs', { ...running, nodes: shown.nodes }, project, true],
  ['a project without work', running, project, false],
])('a task %s', (_name, fields, wanted, isLanded) => {
  expect(confirmLanded(publishTask(fields), wanted)).toBe(isLanded);
});
