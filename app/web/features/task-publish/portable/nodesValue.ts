import { asRecord, type Row } from '#web/shared/api/answerReaders.ts';

const knownKeys = new Set([
  'id',
  'draftNodeId',
  'seq',
  'nodeTitle',
  'title',
  'nodeType',
  'expectedOutput',
  'acceptanceCriteria',
  'allocatedAmount',
  'deliveryDays',
  'timeRequirement',
  'difficulty',
  'difficultyScore',
  'capabilityTags',
  'dependsOnCsv',
]);

/** What has to hold for the node at a place, counted from 1, and what is said when it does not. */
const rules: readonly (readonly [text: string, holds: (node: Row, place: number) => boolean])[] = [
  ['序号需从 1 连续递增', ({ seq }, place) => seq === place],
  ['包含未登记的节点字段', (node) => Object.keys(node).every((key) => knownKeys.has(key))],
  ['请填写节点名称和交付物', ({ nodeTitle, expectedOutput }) => hasText(nodeTitle) && hasText(expectedOutput)],
  ['执行类型须为 human、ai 或 human_ai', ({ nodeType }) => nodeType === 'human' || nodeType === 'ai' || nodeType === 'human_ai'],
  ['金额须大于零且最多两位小数', ({ allocatedAmount }) => /^\d+(\.\d{1,2})?$/.test(String(allocatedAmount)) && Number(allocatedAmount) > 0],
  ['交付时限须为正整数', ({ deliveryDays }) => deliveryDays == null || isCount(deliveryDays)],
  ['交付时限最多 365 天', ({ deliveryDays }) => deliveryDays == null || Number(deliveryDays) <= 365],
  ['仅可依赖之前的节点', ({ dependsOnCsv }, place) => earlierNodes(dependsOnCsv).every((seq) => isCount(seq) && Number(seq) < place)],
  ['长编号请以字符串填写', ({ id, draftNodeId }) => isExact(id) && isExact(draftNodeId)],
];

/** The nodes of a task, typed as JSON. None of them means that it is delivered as a whole. */
export function nodesValue(text: string): readonly unknown[] {
  const nodes = parse(text);
  if (!Array.isArray(nodes) || nodes.length > 100) throw new Error('请填写最多 100 项的节点数组');
  for (const [at, node] of nodes.entries()) {
    const broken = rules.find(([, holds]) => !holds(asRecord(node) ?? {}, at + 1));
    if (broken) throw new Error(`节点 ${at + 1}：${broken[0]}`);
  }
  return nodes;
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error('节点须为有效的 JSON 数组');
  }
}

const hasText = (value: unknown) => typeof value === 'string' && value.trim() !== '';
const isCount = (value: unknown) => /^[1-9]\d*$/.test(String(value));
const earlierNodes = (csv: unknown) =>
  csv == null || csv === ''
    ? []
    : String(csv)
        .split(',')
        .map((seq) => seq.trim());
/** A longer number has already become another one. */
const isExact = (id: unknown) => typeof id !== 'number' || Number.isSafeInteger(id);
