/*
 * Checks how searches become request parameters and how loosely typed answers become categories,
 * cards and rows. The cases feed plain objects straight to the query builders and readers, without
 * rendering or a service. Together they fix the fallbacks for absent, blank or wrongly typed
 * fields, and the last test runs the readers over rows whose every field has the same unsuitable
 * value.
 */
import { expect, test } from 'vitest';
import { liveCatalog } from '#web/live/catalog/liveCatalog.ts';
import { agentListQuery, capabilityListQuery, taskListQuery } from './marketQueries.ts';
import { toPublishedTaskCard } from './tasks/publishedTasks.ts';
import { taskCategoryOptions } from './tasks/taskCategories.ts';
import { deliveryLink, toUndertakenTaskRow } from './tasks/undertakenTasks.ts';

/**
 * The untouched choice of each row, from which a case overrides what it needs.
 */
const capabilities = { nature: '全部', certification: '全部', price: '全部', sort: '综合' } as const;

test.each([
  [
    'a task list takes no empty fields',
    taskListQuery('market', { keyword: '', filters: { sort: 'newest', nodeType: '' }, page: 2 }),
    { pageNo: 2, sort: 'newest' },
  ],
  [
    'the capability market takes the empty word',
    capabilityListQuery({ keyword: '', filters: capabilities, page: 1 }),
    { pageNo: 1, keyword: '', sort: 'comprehensive' },
  ],
  [
    'a price range may be open',
    capabilityListQuery({ keyword: '译', filters: { ...capabilities, nature: '人工', price: '¥800+', sort: '价格' }, page: 1 }),
    { pageNo: 1, keyword: '译', natureType: 0, minPrice: 800, sort: 'price_asc' },
  ],
  ['all agents', agentListQuery({ keyword: '', filters: { executionType: '' }, page: 1 }), { pageNo: 1, keyword: '' }],
])('%s', (_name, { params }, sent) => {
  // toEqual treats an undefined field like an absent one, so the agents' executionType may be
  // undefined here.
  expect(params).toEqual(sent);
});

test('a category is offered once, by its first name, and only under a code in words', () => {
  const rows = [
    { categoryCode: ' design ', categoryName: '设计' },
    { code: 'design', name: '又一个设计' },
    { categoryCode: '', code: 'data', categoryName: ' ' },
    { categoryCode: 12, categoryName: '数字' },
    null,
  ];
  // The code ' design ' is trimmed, and the second row repeats it and is dropped. An empty
  // categoryCode gives way to code, and a blank name to the code itself, hence data twice. The
  // numeric code 12 and the null row are passed over.
  const options = [
    { value: '', label: '全部' },
    { value: 'design', label: '设计' },
    { value: 'data', label: 'data' },
  ];
  expect(taskCategoryOptions(rows)).toEqual(options);
  // The rows may come bare or wrapped in a list field.
  expect(taskCategoryOptions({ list: rows })).toEqual(options);
  // Even without an answer the choice of no condition remains.
  expect(taskCategoryOptions(null)).toEqual(options.slice(0, 1));
});

// The first id is one above 2 to the power of 53, which a JavaScript number cannot hold, so it
// must stay a string all the way into the link. A node id of '0' counts as no node and leads to
// the task, and a task id that is no number gives no link. The group 'toString' exists on every
// plain object, so it shows that inherited names are not accepted as groups.
test.each([
  [
    { taskId: '9007199254740993', nodeId: 12, nodeSeq: 2, title: '终校', taskTitle: '文案', amount: 900, group: 'review' },
    { key: 'node-12', title: '文案', nodeText: '节点 2 · 终校', price: '¥900', group: 'review', deadlineText: '未约定', isLate: false },
    '/tasks/9007199254740993/nodes/12/deliver',
  ],
  [
    { kind: 'whole', taskId: 5, amount: '1234.5', deadlineText: '2025-01-02T03:04:05', nextAction: '重新提交整个任务' },
    {
      key: 'whole-5',
      title: '任务 #5',
      price: '¥1,234.50',
      deadlineText: '2025-01-02\u00a003:04',
      isLate: true,
      nextAction: '重新提交整…',
    },
    '/tasks/5/whole-delivery',
  ],
  [{ taskId: 5, nodeId: '0' }, { nodeText: '未命名节点', price: '不涉及资金', statusText: '进行中', group: 'progress' }, '/tasks/5'],
  [{ taskId: '../x', group: 'toString' }, { group: 'progress', nextAction: '查看' }, ''],
])('the undertaken %j', (answer, shown, link) => {
  const row = toUndertakenTaskRow(answer);
  expect(row).toMatchObject(shown);
  expect(deliveryLink(row)).toBe(link);
});

// Within one group the tone still depends on the status text: rework warns where waiting to start
// only informs.
test.each([
  ['progress', '待返工', 'is-warning'],
  ['progress', '待开始', 'is-info'],
  ['review', '待验收', 'is-info'],
  ['done', '已完成', 'is-success'],
  ['done', '已关闭', ''],
])('undertaken work of the group "%s" that is "%s" has the tone "%s"', (group, statusText, tone) => {
  expect(toUndertakenTaskRow({ group, statusText })).toMatchObject({ tone });
});

/**
 * Without these three fields a task is not shown to await escrow in the cases below.
 */
const approved = { taskMode: 'market', publishReviewStatus: 2, reviewVerified: 1 };

// A paymentStatus of 1 ends the wait for escrow though the state text stays 待托管, and there the
// service's own statusText is not used. For work in progress that text is used, trimmed.
test.each([
  [{ ...approved, workflowState: 'pending_escrow' }, '待托管', true],
  [{ ...approved, workflowState: 'pending_payment', paymentStatus: 1, statusText: '服务端' }, '待托管', false],
  [{ ...approved, workflowState: 'in_progress', statusText: ' 第二节点 ' }, '第二节点', false],
  [{ taskWorkflowState: 'draft' }, '草稿', false],
  [{ workflowState: 'reviewing' }, '节点验收中', false],
  [{}, '状态待回读', false],
])('the published %j is shown as %s', (row, state, awaitsEscrow) => {
  expect(toPublishedTaskCard(row)).toMatchObject({ state, awaitsEscrow });
});

/** A row on which every field has this value. */
const rowOf = (value: unknown) => new Proxy({}, { get: (_row, name) => (typeof name === 'string' ? value : undefined) });
const texts = (card: object): string[] =>
  Object.entries(card).flatMap(([name, value]) => {
    // The raw field is not part of what is checked.
    if (name === 'raw') return [];
    // Nested objects and arrays are walked too. The field name goes in front so that a failure
    // tells where the text came from, and a field left undefined is caught as well.
    return value !== null && typeof value === 'object' ? texts(value) : [`${name}: ${value}`];
  });

test.each([{}, { a: 1 }, [], [{}], true, 'abc', ' ', -1, Number.NaN])(
  'what is of a wrong type, such as %j, never shows as code',
  (value) => {
    // Symbols get undefined from this row, so the language's own lookups, such as the one for an
    // iterator, do not meet the test value.
    const row = rowOf(value);
    const readers = [liveCatalog.task, liveCatalog.capability, liveCatalog.agent, toPublishedTaskCard, toUndertakenTaskRow];
    const cards = [...readers.map((read) => read(row)), taskCategoryOptions([row])];
    expect(cards.flatMap(texts).filter((text) => /NaN|\[object|undefined/.test(text))).toEqual([]);
  },
);
