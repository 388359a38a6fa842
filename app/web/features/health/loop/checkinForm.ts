import type { HealthCheckinBody } from '#web/features/health/healthApi.ts';
import type { HealthCheckinRecord, HealthPlan, HealthPlanItem } from '#web/features/health/healthRecords.ts';
import { datePrefixOf, shanghaiDayKey } from './shanghaiDay.ts';

/** For items to which the service gives no title. */
const checkinItemLabels: Readonly<Record<string, string>> = {
  sleep: '按时休息',
  exercise: '完成步行活动',
  diet: '规律饮食',
  stress: '压力缓解',
  focus: '专注节律',
  water: '饮水达标',
  steps: '步数达标',
  stretch: '拉伸放松',
  screen: '控制屏幕时间',
};

export const checkinItemLabel = ({ title, key }: HealthPlanItem) => title || checkinItemLabels[key] || key;

export interface CheckinForm {
  /** The keys of the items that were ticked, in that order. */
  readonly ticked: readonly string[];
  /** The day of their plan: the next one begins without any. */
  readonly tickedFor: string;
  readonly moodScore: number;
  readonly steps: string;
  readonly note: string;
}

export const blankCheckin: CheckinForm = { ticked: [], tickedFor: '', moodScore: 3, steps: '', note: '' };

export const dayOfPlan = ({ planDate, id }: HealthPlan) => planDate || id;

/** Another assessment on the same day may have brought a plan with other items. */
export const tickedIn = (plan: HealthPlan, { ticked, tickedFor }: CheckinForm) =>
  ticked.filter((key) => tickedFor === dayOfPlan(plan) && plan.items.some((item) => item.key === key));

export function checkinBody(plan: HealthPlan, form: CheckinForm): HealthCheckinBody {
  const activities = tickedIn(plan, form);
  return {
    planId: plan.id,
    planItemIds: plan.items.flatMap(({ id, key }) => (id && activities.includes(key) ? id : [])),
    checkinKind: 'daily',
    moodScore: form.moodScore,
    stepsCount: form.steps ? Number(form.steps) : undefined,
    checkinNote: form.note.trim() || undefined,
    activities,
  };
}

export const todaysCount = (records: readonly HealthCheckinRecord[]) =>
  records.filter(({ createTime }) => datePrefixOf(createTime) === shanghaiDayKey()).length;
