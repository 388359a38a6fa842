import { page } from '#local-service/core/answers.ts';
import { timeText } from '#local-service/core/clock.ts';
import type { Core, Endpoints } from '#local-service/core/family.ts';
import { refuse } from '#local-service/core/refusal.ts';
import { perUser } from '#local-service/core/users.ts';

interface Assessment {
  readonly id: bigint;
  readonly at: number;
  readonly dimensions: readonly { readonly key: string; readonly label: string; readonly score: number }[];
  readonly score: number;
}

interface PlanItem {
  readonly id: bigint;
  readonly key: string;
  readonly title: string;
  readonly description: string;
  readonly targetCount: number;
  completedCount: number;
}

interface Plan {
  readonly id: bigint;
  readonly day: string;
  readonly source: Assessment;
  readonly items: readonly PlanItem[];
}

interface Checkin {
  readonly id: bigint;
  readonly reportId: bigint;
  readonly at: number;
  readonly note: string;
  readonly mood: number;
  readonly doneCount: number;
  readonly score: number;
}

/** What each answer is worth, of a hundred. */
const questions = [
  { field: 'answerSleep', key: 'sleep', label: '睡眠', scores: { good: 92, normal: 74, poor: 48 } },
  { field: 'answerExercise', key: 'exercise', label: '活动', scores: { high: 90, mid: 74, low: 52 } },
  { field: 'answerDiet', key: 'diet', label: '饮食', scores: { good: 90, normal: 76, poor: 50 } },
  { field: 'answerStress', key: 'stress', label: '压力', scores: { low: 92, mid: 72, high: 46 } },
  { field: 'answerFocus', key: 'focus', label: '专注', scores: { long: 90, mid: 74, short: 55 } },
] as const;

const actions: Readonly<Record<string, readonly [title: string, description: string]>> = {
  sleep: ['23 点前放下手机', '睡前半小时换成纸书或音乐。'],
  exercise: ['散步 20 分钟', '分两次走也可以。'],
  diet: ['午餐加一份蔬菜', '先吃蔬菜，再吃主食。'],
  stress: ['做 5 分钟呼吸练习', '吸气四拍，呼气六拍。'],
  focus: ['留一段 45 分钟不看消息', '把手机放到另一个房间。'],
};
const water: readonly [title: string, description: string] = ['喝六杯水', '每次离开座位喝一杯。'];

/** The day as it is in Shanghai. */
const dayOf = (at: number) => timeText(at).slice(0, 10);

/** Assessment, plan, check-in and report: a round that begins anew each day. */
export function createLoop({ clock, newId }: Core) {
  const assessmentsOf = perUser((): Assessment[] => []);
  const plansOf = perUser((): Plan[] => []);
  const checkinsOf = perUser((): Checkin[] => []);
  const today = () => dayOf(clock.now());
  const todaysOf = (userId: bigint) => assessmentsOf(userId).find(({ at }) => dayOf(at) === today());

  const levelOf = (score: number) => (score >= 85 ? '状态良好' : score >= 70 ? '状态平稳' : '需要休息');
  const assessmentRow = ({ id, score, dimensions, at }: Assessment) => ({
    ...{ latestAssessmentId: id, score, dimensions, level: levelOf(score), createTime: timeText(at) },
    summary: `今天的重点是${[...dimensions].sort((one, other) => one.score - other.score)[0]?.label ?? '休息'}。`,
  });

  function planFor(userId: bigint): Plan | undefined {
    const source = todaysOf(userId);
    const known = plansOf(userId).find(({ day }) => day === today());
    if (!source || known?.source === source) return known;
    const weakest = [...source.dimensions].sort((one, other) => one.score - other.score).slice(0, 3);
    const items = [...weakest.map(({ key }) => [key, actions[key] ?? water] as const), ['water', water] as const];
    const plan = {
      ...{ id: newId(), day: today(), source },
      items: items.map(([key, [title, description]]) => {
        // Another assessment on the same day brings another plan. What was done stays done.
        const completedCount = known?.items.find((item) => item.key === key)?.completedCount ?? 0;
        return { id: newId(), key, title, description, targetCount: 1, completedCount };
      }),
    };
    plansOf(userId).unshift(plan);
    return plan;
  }

  const reportRow = ({ id, reportId, at, score, mood, doneCount }: Checkin) => ({
    ...{ reportId, score, sourceCheckinId: id, createTime: timeText(at), exists: true },
    summary: `完成 ${doneCount} 项，心情 ${mood} 分。`,
    sleepScore: Math.min(100, score + 2),
    stressScore: Math.max(0, 100 - score),
    vitalityScore: Math.min(100, score + mood),
    recommendations: [{ title: '明天继续', content: '保留今天最容易做到的一项，再加一项新的。' }],
  });

  const endpoints: Endpoints = {
    'GET health/assessment/today': ({ user }) => {
      const [latest] = assessmentsOf(user.id);
      const current = todaysOf(user.id);
      if (current) return { ...assessmentRow(current), todayCompleted: true };
      return { todayCompleted: false, latestResult: latest && assessmentRow(latest), latestAssessmentId: latest?.id };
    },
    'POST health/assessment/submit': ({ user, body }) => {
      const dimensions = questions.map(({ field, key, label, scores }) => {
        const score: number | undefined = scores[body.text(field) as keyof typeof scores];
        return { key, label, score: score ?? refuse(400, '请完成全部五项自评') };
      });
      const score = Math.round(dimensions.reduce((sum, row) => sum + row.score, 0) / dimensions.length);
      const made = { id: newId(), at: clock.now(), dimensions, score };
      assessmentsOf(user.id).unshift(made);
      return { ...assessmentRow(made), todayCompleted: true };
    },
    'GET health/plan/today': ({ user }) => {
      const plan = planFor(user.id);
      if (!plan) return { planDate: today(), items: [], completedCount: 0, totalCount: 0 };
      const completedCount = plan.items.filter((item) => item.completedCount >= item.targetCount).length;
      return {
        ...{ id: plan.id, planDate: plan.day, sourceAssessmentId: plan.source.id, sourceLabel: '根据今天的自评生成' },
        ...{ summary: assessmentRow(plan.source).summary, completedCount, totalCount: plan.items.length },
        status: completedCount === plan.items.length ? '今日已完成' : '进行中',
        items: plan.items.map((item) => ({ ...item, done: item.completedCount >= item.targetCount })),
      };
    },
    'GET health/checkin/page': ({ user, query }) =>
      page(checkinsOf(user.id), query, ({ id, at, note }) => ({ id, createTime: timeText(at), checkinNote: note })),
    'POST health/checkin': ({ user, body }) => {
      const plan = planFor(user.id);
      if (!plan || plan.id !== body.id('planId')) return refuse(409, '今日计划已更新，请重新读取');
      const ticked = body.ids('planItemIds');
      const done = plan.items.filter(({ id }) => ticked.includes(id));
      for (const item of done) item.completedCount = Math.min(item.targetCount, item.completedCount + 1);
      const mood = body.number('moodScore');
      const score = Math.min(100, plan.source.score + done.length * 2);
      const made = {
        id: newId(),
        reportId: newId(),
        at: clock.now(),
        note: body.text('checkinNote', ''),
        mood,
        doneCount: done.length,
        score,
      };
      checkinsOf(user.id).unshift(made);
      return { checkinId: made.id, reportId: made.reportId };
    },
    'GET health/report/page': ({ user, query }) => page(checkinsOf(user.id), query, reportRow),
    'GET health/report/:id': ({ user, path }) => {
      const known = checkinsOf(user.id).find(({ reportId }) => reportId === path.id('id'));
      return known ? reportRow(known) : { exists: false };
    },
  };
  return endpoints;
}
