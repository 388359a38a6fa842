import { expect, test } from 'vitest';
import { createBlankTaskPublishNode } from '#web/features/task-publish/taskDraft.ts';
import { lost, openAccount } from '#web/features/task-publish/testAccount.ts';
import { filledDraft } from '#web/features/task-publish/testPublish.ts';
import { createNodeDraftController, type NodeChange } from './nodeEditor.ts';

const plan = { planMarkdown: '方案', humanConfirmationStatus: 'confirmed' };
const createForm = { budget: '300' };
const node = { ...createBlankTaskPublishNode(1), nodeTitle: '翻译', expectedOutput: '译文', deliveryDays: '3', allocatedAmount: '300' };
const draft = { ...filledDraft, planMarkdown: '方案', nodes: [node] };
const splitNode = { seq: 1, nodeTitle: '校对', timeRequirement: '领取后 3 天内交付' };

const link = { enabled: true, sessionId: '5', taskId: '20' };

async function openEditor(fields = {}) {
  const account = openAccount({ solutionPlan: plan, createForm, ...fields });
  const heard: (NodeChange | 'copy')[] = [];
  const editor = createNodeDraftController(link, () => ({
    ...link,
    beforeReplace: () => heard.push('copy'),
    accepted: (_session, change) => heard.push(change),
  }));
  await editor.read();
  return { account, editor, heard };
}

test('nodes are written once, and equal ones not again', async () => {
  const { account, editor, heard } = await openEditor();
  expect([await editor.save(draft), await editor.save(draft)]).toEqual([true, true]);
  expect([account.writes, heard]).toEqual([
    ['ensure-planning-task', 'node-drafts'],
    ['save', 'save'],
  ]);
});

test.each([
  [
    'a plan that was changed after its confirmation',
    { ...draft, planMarkdown: '新方案' },
    '请先保存并人工确认当前方案，再拆分或保存节点。',
  ],
  ['no nodes', { ...draft, nodes: [] }, '至少添加一个任务节点，或选择整单交付'],
  ['a node out of its order', { ...draft, nodes: [{ ...node, seq: 2 }] }, '节点顺序或执行类型不合法'],
  ['a score of six', { ...draft, nodes: [{ ...node, difficultyScore: '6' }] }, '节点难度分值须为1–5'],
  ['a title of 256 characters', { ...draft, nodes: [{ ...node, nodeTitle: '长'.repeat(256) }] }, '节点文字超过服务端长度限制'],
  [
    'amounts beside the saved budget',
    { ...draft, budget: '200', nodes: [{ ...node, allocatedAmount: '200' }] },
    '节点金额合计需等于任务预算（当前 ¥200 / ¥300）',
  ],
])('%s is refused before any request, and can be mended at once', async (_name, broken, error) => {
  const { account, editor } = await openEditor();
  expect([await editor.save(broken), account.writes]).toEqual([false, []]);
  expect(editor.getState()).toMatchObject({ phase: 'ready', error });
});

test.each([
  ['arrived', true, ''],
  ['never arrived', false, '写入或 AI 拆分结果尚未确认。请核对回读节点，明确采用；不会自动重发。'],
])('a save without an answer that %s is settled by reading', async (_name, after, error) => {
  const { account, editor } = await openEditor();
  account.faults['PUT node-drafts'] = [{ after, answer: lost }];
  expect([await editor.save(draft), editor.getState().phase]).toEqual([false, 'unknown']);
  await editor.read();
  expect(editor.getState()).toMatchObject({ phase: 'ready', error });
  expect(await editor.save(draft)).toBe(true);
});

test('the plan is split into nodes, after the local ones were kept', async () => {
  const { account, editor, heard } = await openEditor();
  account.run.result = { nodeDrafts: [splitNode] };
  expect([await editor.generate('方案'), heard]).toEqual([true, ['copy', 'generate']]);
  account.run.answer = { ok: false, message: '方案太短' };
  expect([await editor.generate('方案'), editor.getState()]).toEqual([
    false,
    expect.objectContaining({ phase: 'error', error: '方案太短' }),
  ]);
});

test('nodes from before are not taken for those of a split', async () => {
  const { account, editor, heard } = await openEditor({ nodeDrafts: [splitNode] });
  account.run.result = undefined;
  expect([await editor.generate('方案'), heard]).toEqual([false, ['copy']]);
  expect(editor.getState()).toMatchObject({ phase: 'unknown', error: '尚未确认本次 AI 节点结果，本机节点保留。' });
});

test('a split whose answer was lost may still be under way, so only the user ends the wait for it', async () => {
  const { account, editor, heard } = await openEditor();
  account.run.result = { nodeDrafts: [splitNode] };
  account.faults['POST agent-run'] = [{ after: true, answer: lost }];
  await editor.generate('方案');
  expect([await editor.read(), await editor.save(draft), editor.getState().phase]).toEqual([false, false, 'unknown']);
  expect([await editor.adopt(), heard]).toEqual([true, ['copy', 'copy', 'adopt']]);
  expect(editor.getState()).toMatchObject({ phase: 'ready', active: { nodeDrafts: [{ nodeTitle: '校对' }] } });
});

test('nodes may be written while the task is validated, but not when two readings of them differ', async () => {
  const { account, editor } = await openEditor();
  account.taskState = 'validating';
  expect(await editor.save(draft)).toBe(true);
  account.faults['GET node-drafts'] = [{ answer: () => new Response('{"code":0,"data":[]}') }];
  expect([await editor.read(), editor.getState().error]).toEqual([false, '账号节点列表与活动快照不一致，请重新读取。']);
});
