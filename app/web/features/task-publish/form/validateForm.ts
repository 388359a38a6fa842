import type { Fault } from '#web/features/task-publish/faults.ts';
import { isFieldSkipped, type TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { isPositiveMoney } from '#web/shared/format/money.ts';

/** What keeps the form from going on, in the order of its fields. */
export function validateTaskPublishForm(draft: TaskPublishDraft): readonly Fault[] {
  const { title, goal, budget, durationValue, durationUnit, criteria } = draft;
  const isOpen = (section: 'budget' | 'deadline', typed: string) => isFieldSkipped(draft, section) && !typed.trim();
  const checks: readonly (readonly [fails: boolean, field: keyof TaskPublishDraft, text: string])[] = [
    [!title.trim(), 'title', '请填写任务名称'],
    [!goal.trim(), 'goal', '请填写任务目标'],
    [!isOpen('budget', budget) && !isPositiveMoney(budget), 'budget', '请输入大于 0 的有效预算，最多两位小数'],
    [!isOpen('deadline', durationValue) && !isDuration(durationValue), 'durationValue', '总体工期必须为 1–3650 的整数'],
    [!isDurationUnit(durationUnit), 'durationValue', '总体工期单位只能是天或月'],
    [!isFieldSkipped(draft, 'plan') && !criteria.trim(), 'criteria', '请填写验收标准，或明确暂不填写方案'],
  ];
  return checks.filter(([fails]) => fails).map(([, field, text]) => ({ field, text }));
}

export const isDuration = (text: string): boolean => /^\d+$/.test(text.trim()) && Number(text) >= 1 && Number(text) <= 3650;

export const isDurationUnit = (unit: string): boolean => unit === 'day' || unit === 'month';
