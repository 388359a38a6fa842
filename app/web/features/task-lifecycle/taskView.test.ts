import { describe, expect, test } from 'vitest';
import { timeLeft } from '#web/shared/format/serviceTime.ts';
import { nodeNextAction } from './nodes/nodeAction.ts';
import { claimBlockText, deadlineOf, stepTexts, taskStepOf } from './overview/nextStep.ts';
import { mergeReviewNodes } from './overview/taskPageController.ts';
import { toFormalNodePage, toTaskDetail, toTaskTerms } from './taskRecords.ts';
import { viewTask } from './taskView.ts';

const [publisher, taker] = ['1', '2'];
const nodeId = '9007199254740993011';

interface Story {
  readonly viewer?: string;
  readonly task?: object;
  /** The first node, as the market shows it, as its owner finds it and as its publisher does. */
  readonly node?: object;
  readonly own?: object;
  readonly review?: object;
  readonly terms?: object;
  readonly finalGate?: Record<string, unknown>;
}

function viewOf({ viewer = taker, task, node, own, review, terms, finalGate }: Story) {
  const rows = (row?: object) => toFormalNodePage({ list: row ? [{ id: nodeId, taskId: 7, ownerUserId: viewer, ...row }] : [] }).list;
  const detail = toTaskDetail({
    taskId: 7,
    publisherUserId: publisher,
    taskWorkflowState: 'in_progress',
    claimStrategy: 'by_node',
    decomposeDraftNodes: [{ appNodeId: nodeId, workflowState: 'open_pool', ...node }],
    ...task,
  });
  const page = { view: 'market', detail, mineNodes: rows(own), reviewNodes: rows(review), terms: toTaskTerms(terms), finalGate } as const;
  return viewTask('7', { ...page, nextStepError: '' }, viewer);
}

describe('the next step', () => {
  test.each<[string, Story, string, string]>([
    ['waits for a taker', { node: { nodeClaimable: true } }, '分节点领取', '有 1 个节点可领取'],
    ['is to deliver', { own: { workflowState: 'running' } }, '负责人执行与提交', '有 1 个节点等待执行或重新提交'],
    ['is to review', { viewer: publisher, review: { workflowState: 'submitted' } }, '发布方验收', '有 1 个节点等待验收'],
    [
      'is to confirm the whole',
      { viewer: publisher, task: { taskWorkflowState: 'pending_acceptance' }, finalGate: { readyToConfirm: true, settledNodeCount: 1 } },
      '整单最终确认',
      '1 / 1 节点已结算',
    ],
    ['is to rate', { own: {}, task: { taskWorkflowState: 'completed_with_dispute' } }, '双方评价与归档', '争议已收口 · 资金已按裁决执行'],
    ['is nothing for a stranger', { task: { taskWorkflowState: 'accepted' } }, '分节点领取', '当前没有可领取节点'],
    [
      'is to take back nodes',
      { task: { claimStrategy: 'whole_task' }, node: { nodeClaimable: true, singleNodeClaimable: true } },
      '整单领取',
      '整单已被拆开：有 1 个回到大厅的节点可在「节点拆分情况」中单独领取',
    ],
    ['waits for a taker of its own task', { viewer: publisher }, '等待领取', '有 1 个节点还没有人领取'],
    ['is that of the taker', { viewer: publisher, node: { workflowState: 'running' } }, '等待交付', ''],
    ['is up to the platform', { own: { workflowState: 'arbitration', activeDisputeId: 5 } }, '争议处理中', ''],
    ['is that of the publisher', { own: { workflowState: 'submitted' } }, '等待验收', ''],
    ["is nobody's before the others are done", { own: { workflowState: 'completed' } }, '你的交付已通过验收', ''],
    ['is no praise for what was refunded', { own: { workflowState: 'completed', settlementState: 'refunded' } }, '争议已收口', ''],
    [
      'is that of the publisher, though more could be taken',
      {
        own: { workflowState: 'submitted' },
        task: { decomposeDraftNodes: [{ appNodeId: nodeId }, { appNodeId: 5, nodeClaimable: true }] },
      },
      '等待验收',
      '另有 1 个节点可领取',
    ],
    ['is to put the task back', { viewer: publisher, task: { poolListed: 0 } }, '任务已下架', '有 1 个节点还没有人领取'],
    ['concerns the whole', { task: { claimMode: 'WHOLE_DELIVERY', claimStrategy: '' } }, '整单交付', '整单交付'],
  ])('%s', (_name, story, title, status) => {
    const view = viewOf(story);
    expect(stepTexts[view.nextStep](view)).toMatchObject({ title, status });
  });

  test.each([
    ['cancelled and its money is on the way back', 'cancelled', 1, '已托管的报酬原路退回你的付款账户'],
    ['cancelled and nothing was paid', 'cancelled', 0, undefined],
    ['closed because nothing was paid', 'expired', 0, '报酬没有按时托管，任务已自动关闭'],
  ])('of a task that was %s', (_name, taskWorkflowState, paymentStatus, title) => {
    const view = viewOf({ viewer: publisher, task: { taskWorkflowState, paymentStatus } });
    expect(taskStepOf(view, 0)?.title).toBe(title);
  });

  test.each([
    [{ poolClaimable: true, claimBlockHint: '已满' }, ''],
    [{ claimBlockHint: ' 已满 ' }, '已满'],
    [{ taskWorkflowState: 'closed', workloadBlocked: true }, '任务已结束，不再开放领取'],
    [{ workloadBlocked: true }, '当前承接负荷已达上限'],
    [{}, '人工审核未通过'],
    [{ publishReviewStatus: 2 }, '当前整单不可领取'],
  ])('cannot be to take %j because of "%s"', (task, text) => {
    expect(claimBlockText(viewOf({ task }))).toBe(text);
  });

  test('has the earliest time that concerns the viewer', () => {
    const now = Date.parse('2025-09-19T12:00:00+08:00');
    const terms = {
      nodes: [
        { nodeId: 5, dueAt: '2025-09-19 13:00:00' },
        { nodeId, dueAt: '2025-09-20T18:00:00', autoAcceptAt: '2025-09-19 11:20:00' },
      ],
    };
    const owner = deadlineOf(viewOf({ own: { workflowState: 'running' }, terms }), now);
    expect([owner?.text, timeLeft(owner?.leftMs ?? 0).text]).toEqual(['截止 2025-09-20\u00a018:00', '剩余 1 天 6 小时']);
    const reviewer = deadlineOf(viewOf({ viewer: publisher, review: { workflowState: 'submitted' }, terms }), now);
    expect([reviewer?.text, timeLeft(reviewer?.leftMs ?? 0).text]).toEqual([
      '未处理将于 2025-09-19\u00a011:20 自动验收通过',
      '已逾期 40 分钟',
    ]);
    // Whoever waits wants to know until when, too.
    const waitingPublisher = deadlineOf(viewOf({ viewer: publisher, node: { workflowState: 'running' }, terms }), now);
    const waitingOwner = deadlineOf(viewOf({ own: { workflowState: 'submitted' }, terms }), now);
    expect([waitingPublisher?.text, waitingOwner?.text]).toEqual([owner?.text, reviewer?.text]);
    expect(deadlineOf(viewOf({ terms }), now)).toBeUndefined();
  });

  test('of whoever is late is to deliver before the work is taken back', () => {
    const now = Date.parse('2025-09-19T12:00:00+08:00');
    const reclaim = { status: 'requested', effectiveAt: '2025-09-20 10:00:00' };
    const terms = { nodes: [{ nodeId, dueAt: '2025-09-18 13:00:00', overdue: true, reclaim }] };
    expect(taskStepOf(viewOf({ own: { workflowState: 'running' }, terms }), now)).toMatchObject({
      text: expect.stringContaining('发布方已申请收回，2025-09-20\u00a010:00 前未交付就会收回'),
      left: { text: '剩余 22 小时 0 分钟' },
      isLate: true,
    });
    const ofPublisher = taskStepOf(viewOf({ viewer: publisher, node: { workflowState: 'running' }, terms }), now);
    expect(ofPublisher?.text).toContain('你已申请收回，2025-09-20\u00a010:00 前未交付就会收回');
  });

  test('says which node it is about, and what that pays', () => {
    const node = { title: '英文稿', allocatedAmount: '1800.00' };
    expect(taskStepOf(viewOf({ own: { workflowState: 'running' }, node }), 0)?.text).toBe('有 1 个节点等待执行或重新提交 · 英文稿 ¥1,800');
  });

  test('of a publisher whose taker is late may be to take the work back', () => {
    const view = viewOf({ viewer: publisher, node: { workflowState: 'running' }, terms: { nodes: [{ nodeId, canReclaim: true }] } });
    expect(stepTexts.waiting(view).text).toBe('逾期未交付的，可以在「履约约定」中收回。');
  });

  test('of an internal project whose nodes are accepted is to archive it', () => {
    const [task, done] = [{ taskMode: 'private_project' }, { workflowState: 'completed' }];
    expect(stepTexts.waiting(viewOf({ viewer: publisher, task, node: done })).text).toContain('「完成归档」');
    expect(stepTexts.waiting(viewOf({ task, own: done })).text).toBe('发布方完成归档后，任务就完成了。');
  });
});

const internal = { taskMode: 'private_project' };
const disputable = expect.stringContaining(`/tasks/7/nodes/${nodeId}/dispute`);
const settlement = `/tasks/7/nodes/${nodeId}/settlement`;
const whole = { allocatedAmount: '1800.00' };
const part = { workflowState: 'completed', settlement: { settled: true, originalAmount: '1200.00' } };
test.each<[string, Story, object | undefined]>([
  ['can be claimed', { node: { nodeClaimable: true } }, { kind: 'claim', text: '确认领取此节点', isClaimable: true }],
  ['is for agents', { node: { nodeClaimable: true, requiresAgent: true } }, { kind: 'claim', text: '用智能体接单', isClaimable: true }],
  [
    'is with somebody else',
    { node: { workflowState: 'running', nodeType: 'AI' } },
    { kind: 'claim', text: 'AI 节点（需绑定在线智能体）· 执行中 · 不可领', isClaimable: false },
  ],
  [
    'is with somebody else, of whom nothing is told',
    { node: { workflowState: '' } },
    { kind: 'claim', text: '不可领', isClaimable: false },
  ],
  ['is claimed with the whole task', { task: { claimStrategy: 'whole_task' }, node: { nodeClaimable: true } }, undefined],
  [
    'is to be delivered',
    { own: { workflowState: 'running' } },
    { text: '进入执行并提交', to: `/tasks/7/nodes/${nodeId}/deliver`, disputeTo: undefined },
  ],
  ['is not done though its task has ended', { task: { taskWorkflowState: 'closed' }, own: { workflowState: 'running' } }, undefined],
  ['came back', { own: { workflowState: 'revision_requested' } }, { text: '按反馈重新提交', disputeTo: disputable }],
  ['was delivered', { own: { workflowState: 'submitted' } }, { text: '已提交，等待发布方验收', disputeTo: disputable }],
  [
    'was delivered and paid',
    { own: { workflowState: 'submitted', settled: true } },
    { text: '已提交，等待发布方验收', disputeTo: undefined },
  ],
  ['is to be reviewed', { viewer: publisher, review: { workflowState: 'submitted' } }, { text: '验收本次提交', disputeTo: disputable }],
  [
    'is being worked on',
    { viewer: publisher, node: { workflowState: 'running' } },
    { kind: 'notice', text: '负责人执行中', isDone: false },
  ],
  ['is disputed', { own: { workflowState: 'arbitration', activeDisputeId: 5 } }, { text: '查看争议证据室', to: '/disputes/5' }],
  ['is disputed without a number', { own: { workflowState: 'arbitration' } }, { kind: 'notice', text: '争议处理中，验收与结算已暂停' }],
  [
    'is disputed between others',
    { node: { workflowState: 'arbitration', activeDisputeId: 5 } },
    { kind: 'notice', text: '争议处理中，验收与结算已暂停' },
  ],
  ['was paid', { own: { workflowState: 'completed', settlement: { settlementStatus: 1 } } }, { kind: 'notice', text: '节点已结算' }],
  [
    'was paid, as the market tells and the own list leaves open',
    { own: { workflowState: 'completed', settlement: null, settled: null }, node: { settled: true } },
    { kind: 'notice', text: '节点已结算' },
  ],
  ['was paid in part, for its owner', { node: whole, own: part }, { text: '查看部分结算', to: settlement }],
  ['was paid in part, for its publisher', { viewer: publisher, node: whole, review: part }, { text: '查看部分结算', to: settlement }],
  ['was paid in part, for others', { node: { ...whole, ...part } }, { kind: 'notice', text: '节点已结算' }],
  ['was accepted in an internal project', { task: internal, own: { workflowState: 'completed' } }, { kind: 'notice', text: '节点已完成' }],
  [
    'was delivered in an internal project',
    { task: internal, own: { workflowState: 'submitted' } },
    { text: '已提交，等待发布方验收', disputeTo: undefined },
  ],
  ['could not be paid', { own: { workflowState: 'completed', settlementState: 'failed' } }, { text: '查看结算异常', isDanger: true }],
  ['waits for its pay', { own: { workflowState: 'completed', settlementState: 'queued' } }, { text: '查看等待结算', isDanger: false }],
])('a node that %s', (_name, story, action) => {
  const view = viewOf(story);
  const [node] = view.nodes;
  if (action) expect(nodeNextAction(node!, view)).toMatchObject(action);
  else expect(nodeNextAction(node!, view)).toBeUndefined();
});

test('a node that was reviewed between two readings stands as reviewed', () => {
  const row = (workflowState: string) => toFormalNodePage([{ id: nodeId, taskId: 7, workflowState }]).list;
  expect(mergeReviewNodes(row('submitted'), [...row('completed'), ...toFormalNodePage([{}]).list])).toEqual(row('completed'));
});
