import type { Row } from '#web/shared/api/answerReaders.ts';
import { idOrEmpty } from '#web/shared/api/businessId.ts';
import { nodesValue } from './nodesValue.ts';
import { shownText } from './workflowRecords.ts';

interface Field {
  readonly label: string;
  /** Makes the value of what was typed, or fails with what is wrong with it. */
  readonly parse?: (text: string) => unknown;
  /** The only values there are, by their names. */
  readonly choices?: Readonly<Record<string, string>>;
}

const taskFields = {
  title: { label: '任务名称' },
  goal: { label: '目标' },
  budget: { label: '预算' },
  duration_days: { label: '工期（天）', parse: wholeNumber(1, 3650) },
  deadline: { label: '截止日期' },
  whole_delivery_days: { label: '整单交付时限（天）', parse: wholeNumber(1, 365) },
  revision_limit: { label: '返工次数', parse: wholeNumber(0, 5) },
  nodes: { label: '任务节点', parse: nodesValue },
  criteria: { label: '验收条件' },
  mode: { label: '任务模式', choices: { market: '市场任务', private_project: '内部项目' } },
  visibility: { label: '可见范围', choices: { market: '公开', private: '仅指定对象' } },
  invitees: { label: '受邀对象', parse: inviteesValue },
  plan_markdown: { label: '方案正文' },
} satisfies Record<string, Field>;

const repairFields = {
  location: { label: '位置' },
  problem: { label: '故障描述' },
  access_window: { label: '进场时段' },
  contact_scope: { label: '联系方式可见范围' },
} satisfies Record<string, Field>;

const workflowFields = new Map<string, Field>(Object.entries({ ...taskFields, ...repairFields }));

export const isRepair = (packId: string) => packId === 'facility-repair';

/** The fields that one may edit; the first choice is what a case is mostly about. */
export const editableFields = (packId: string): readonly string[] => Object.keys(isRepair(packId) ? repairFields : taskFields);
export const mainField = (packId: string) => (isRepair(packId) ? 'location' : 'goal');

/** A field that nobody has named yet is shown by its key. */
export const fieldLabel = (key: string) => workflowFields.get(key)?.label ?? key;
export const fieldChoices = (key: string) => workflowFields.get(key)?.choices;

/** What a field becomes by what was typed; nothing typed clears it. */
export function workflowFieldValue(key: string, text: string): unknown {
  const typed = text.trim();
  return typed ? (workflowFields.get(key)?.parse?.(typed) ?? typed) : null;
}

/** The current value as one would type it. */
export function typedValue(fields: Row, key: string): string {
  const value = fields[key];
  return key === 'invitees' && Array.isArray(value) ? value.join(',') : shownText(value);
}

/** What was typed with commas or blanks between. */
export const splitList = (text: string): readonly string[] => text.split(/[,，\s]+/).filter(Boolean);

function wholeNumber(least: number, most: number) {
  return (text: string) => {
    const number = /^(0|[1-9]\d*)$/.test(text) ? Number(text) : Number.NaN;
    if (number >= least && number <= most) return number;
    throw new Error(`请输入 ${least} 至 ${most} 的整数`);
  };
}

function inviteesValue(text: string): readonly string[] {
  const invitees = [...new Set(splitList(text))];
  if (invitees.length <= 50 && invitees.every(idOrEmpty)) return invitees;
  throw new Error('请填写最多 50 个有效的受邀用户编号');
}
