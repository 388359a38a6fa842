import { asRecord, pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';

/** One thing that a delivery is held against, and what the publisher found. */
export interface AcceptanceCheck {
  readonly id: string;
  /** From 1. */
  readonly seq: number;
  readonly text: string;
  readonly status: CheckStatus;
  readonly reason?: string;
}

export type CheckStatus = 'pending' | 'approved' | 'rejected';

export const isCheckStatus = (value: unknown): value is CheckStatus => value === 'pending' || value === 'approved' || value === 'rejected';

const mostCriteria = 100;

/** The criteria of a node, which were agreed on as a list, as JSON or as plain words. Without any, the fallback is the only one. */
export function parseAcceptanceCriteria(raw: unknown, fallback: string): readonly AcceptanceCheck[] {
  const criteria = elementsOf(raw)
    .map((element, at) => ({ id: idOf(element) || `criterion-${at + 1}`, seq: at + 1, text: textOf(element), status: 'pending' as const }))
    .filter(({ text }) => text !== '');
  if (criteria.length > mostCriteria || new Set(criteria.map(({ id }) => id)).size < criteria.length)
    throw new Error('验收标准编号或数量无效');
  if (criteria.length > 0) return criteria;
  return [{ id: 'criterion-1', seq: 1, text: fallback || '按节点预期产出与任务验收标准核对交付内容', status: 'pending' }];
}

const listNames = ['acceptanceChecks', 'acceptanceItems', 'criteria', 'checks', 'items', 'standards'];

function elementsOf(raw: unknown): readonly unknown[] {
  const value = typeof raw === 'string' && raw.trim() ? parsed(raw) : raw;
  if (Array.isArray(value)) return value;
  const record = recordOrEmpty(value);
  const list = listNames.map((name) => record[name]).find(Array.isArray);
  // What is asked for stands in the value as well: {"格式": "分层 PSD"}.
  return list ?? Object.entries(record).map(([label, content]) => ({ text: [label, ...textsIn(content)].join('：') }));
}

function parsed(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text);
    // A number or a word alone is plain text that happens to be JSON.
    return typeof value === 'object' && value !== null ? value : [text];
  } catch {
    return [text];
  }
}

const textsIn = (content: unknown): readonly string[] =>
  (Array.isArray(content) ? content : [content]).map((value) => pickText({ value }, 'value')).filter(Boolean);

const idOf = (element: unknown) => pickText(recordOrEmpty(element), 'id', 'key');
const textOf = (element: unknown) =>
  asRecord(element)
    ? pickText(recordOrEmpty(element), 'text', 'criterion', 'label', 'title', 'name', 'value')
    : pickText({ element }, 'element');
