import { expect, test } from 'vitest';
import { toFormalNodePage, toNodeAgentRuns, toTaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import type { DeliveredNode } from './deliveredNode.ts';
import { adoptAgentRun, draftFromFormalVersion, type NodeDeliveryDraft, nodeDeliveryPayload, storedDelivery } from './nodeDeliveryDraft.ts';

const run = { id: '61', status: 'completed', reply: '译好了', artifacts: [{ attachmentId: '71', name: '译稿.docx' }] };

function seen(fields: object = {}, runs: object = {}): DeliveredNode {
  const [node] = toFormalNodePage([{ id: '501', taskId: '9001', ...fields }]).list;
  if (!node) throw new Error('There is one.');
  return { task: toTaskDetail({}), node, agents: toNodeAgentRuns({ bound: false, runs: [run], ...runs }), terms: { error: '' } };
}

const rows = (count: number) => Array.from({ length: count }, (_, at) => ({ type: 'check', label: `第${at}项`, value: '通过' }) as const);
const files = (count: number) => Array.from({ length: count }, (_, at) => ({ type: 'upload', id: String(at + 1), name: '图' }) as const);
const draft = (fields: Partial<NodeDeliveryDraft> = {}) => ({ ...draftFromFormalVersion(seen()), output: ' 完成 ', ...fields });

test('a delivery names its files by reference, and its evidence with the words about the check first', () => {
  const written = draft({
    evidence: ' 抽查过 ',
    evidenceItems: [...rows(1), { id: 'e', type: 'note', label: ' ', value: '' }],
    files: [{ type: 'share', id: '7', name: '样稿.pdf', byteSize: 3 }],
  });
  expect(nodeDeliveryPayload(written, seen())).toEqual({
    expectedSubmitVersion: 0,
    deliveryMode: 'replace',
    outputContent: '完成',
    attachmentUrls: [],
    materialReferences: [{ type: 'share', id: '7' }],
    deliverables: [{ type: 'summary', label: '交付说明', content: '完成' }],
    evidenceItems: [{ type: 'note', label: '交付核验说明', value: '抽查过' }, ...rows(1)],
    versionNote: '',
  });
});

test.each<[string, Partial<NodeDeliveryDraft>, DeliveredNode, string]>([
  ['no words', { output: ' ' }, seen(), '请填写交付说明'],
  ['too many words', { note: '长'.repeat(2_001) }, seen(), '交付内容超过限制'],
  ['another version', {}, seen({ submitVersion: 1 }), '交付版本已变化，请先核对最新版本'],
  ['an agent whose result was not adopted', {}, seen({}, { bound: true }), '请采用一次已完成的智能体执行结果'],
  ['half a row', { evidenceItems: [{ type: 'check', label: '错字率', value: '' }] }, seen(), '每条证据必须同时填写标题和结果'],
  ['one row too many', { evidence: '抽查过', evidenceItems: rows(12) }, seen(), '最多填写12条完整证据（包含核验说明）'],
  ['nothing to show for it', {}, seen({ evidenceRequired: true }), '请添加交付文件或核验说明'],
])('with %s nothing is delivered', (_name, fields, data, missing) => {
  expect(() => nodeDeliveryPayload(draft(fields), data)).toThrow(missing);
});

test.each<[string, Partial<NodeDeliveryDraft>, DeliveredNode]>([
  ['eleven rows beside the words about the check', { evidence: '抽查过', evidenceItems: rows(11) }, seen()],
  ['the result of an agent for evidence', { agentRunId: '61' }, seen({ evidenceRequired: true }, { bound: true })],
])('%s will do', (_name, fields, data) => {
  expect(nodeDeliveryPayload(draft(fields), data)).toBeDefined();
});

test('the result of an agent brings its files, and takes no words away when it has none', () => {
  const bound = (fields: object = {}) => seen({}, { bound: true, runs: [{ ...run, ...fields }] });
  const adopted = { output: '译好了', agentRunId: '61', files: [{ type: 'artifact', id: '71', name: '译稿.docx' }] };
  expect(adoptAgentRun(draft(), bound(), '61')).toMatchObject(adopted);
  expect(adoptAgentRun(draft(), bound({ reply: ' ' }), '61').output).toBe(' 完成 ');
  expect(() => adoptAgentRun(draft(), bound({ status: 'failed' }), '61')).toThrow('只能采用当前节点已完成的执行记录');
  expect(() => adoptAgentRun(draft({ files: files(20) }), bound(), '61')).toThrow('采用产物后超过20份文件，请先移除部分文件');
});

test.each([
  ['a draft of its own', draft({ files: files(1), evidenceItems: rows(1) }), true],
  ['files beyond the limit', draft({ files: files(21) }), false],
  ['evidence of a kind that nobody knows', { ...draft(), evidenceItems: [{ type: 'url', label: 'a', value: 'b' }] }, false],
  ['no version', { output: '完成' }, false],
])('%s in the storage counts or not', (_name, stored, counts) => {
  const record = storedDelivery('7', '9001', '501');
  localStorage.setItem(record.key, JSON.stringify(stored));
  expect(record.read()).toEqual(counts ? stored : undefined);
});
