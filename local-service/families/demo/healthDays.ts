import { day } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import type { User } from '#local-service/core/users.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { health } from '#local-service/families/health/health.ts';
import type { Act } from './hand.ts';

const { linMu, wangLan, zhouYining } = demoUsers;

/** How days went: sleep, exercise, food, stress and focus, then the mood and what was noted in the evening. */
const days = [
  ['poor', 'low', 'normal', 'high', 'short', 2, '提案前一天，只睡了五个小时。'],
  ['normal', 'mid', 'normal', 'high', 'mid', 3, '提案过了，晚上走回家。'],
  ['good', 'mid', 'good', 'mid', 'mid', 4, ''],
  ['good', 'high', 'good', 'low', 'long', 5, '一上午没看消息，图标全部画完。'],
  ['normal', 'mid', 'good', 'mid', 'long', 4, ''],
  ['good', 'mid', 'normal', 'mid', 'mid', 4, '六杯水都喝了。'],
] as const;

/** Wang Lan wears a watch and looks after herself each day; Lin Mu has not come to it today. */
export function liveHealthDays(core: Core, act: Act) {
  const { clock, inHistory, inDemo, family } = core;
  const { control } = family(health);
  const now = clock.now();

  function assess(person: User, [sleep, exercise, diet, stress, focus]: (typeof days)[number]) {
    const answers = { answerSleep: sleep, answerExercise: exercise, answerDiet: diet, answerStress: stress, answerFocus: focus };
    act(person, 'POST health/assessment/submit', { ...answers, assessmentNote: '' });
    return act(person, 'GET health/plan/today');
  }
  function checkIn(person: User, how: (typeof days)[number], count: number) {
    const plan = assess(person, how);
    const done = plan.records('items').slice(0, count);
    const kinds = { checkinKind: 'daily', activities: done.map((item) => item.text('key')) };
    const [, , , , , moodScore, checkinNote] = how;
    const planItemIds = done.map((item) => item.id('id'));
    act(person, 'POST health/checkin', { planId: plan.id('id'), planItemIds, moodScore, checkinNote, ...kinds });
  }
  for (const [index, how] of days.entries()) {
    const at = now - (days.length - index) * day;
    inHistory(at, () => checkIn(wangLan, how, 2 + (index % 3)));
    if (index % 2 === 0) inHistory(at, () => checkIn(linMu, how, 3));
  }
  inHistory(now, () => assess(wangLan, days[2]));

  inHistory(now - 20 * day, () => {
    act(wangLan, 'POST iot/device/bind', { deviceCode: 'H21-7F3A20C4D816', wearableMac: '7F3A20C4D816', deviceType: 'H21' });
    const [watch] = act(wangLan, 'GET iot/device/page').records('list');
    act(wangLan, `POST iot/device/${watch?.id('id')}/consent/grant`);
    for (const [priority, { profile, mobile }] of [linMu, zhouYining].entries()) {
      const contact = { contactName: profile.nickname, contactPhone: mobile, relationship: '朋友', status: 1 };
      act(wangLan, 'POST health/emergency-contact', { ...contact, priority: priority + 1 });
    }
  });
  const earlier = inHistory(now - 12 * day, () => control.raise(wangLan.id));
  inHistory(now - 12 * day + 240_000, () => act(linMu, `POST risk/event/${earlier}/confirm-safe`));
  inHistory(now - 600_000, () => control.raise(wangLan.id));

  inHistory(now - 2 * day, () => {
    const consent = { requestKey: 'walk', consentGranted: true };
    act(wangLan, 'POST health/plaza/summary', { ...consent, templateCode: 'walk', toneCode: 'cheerful' });
  });

  /** The watch measures while it is worn. */
  function measure() {
    const minute = Math.floor(clock.now() / 60_000);
    control.measure(wangLan.id, { heartRate: 68 + (minute % 9), stepCount: 3_000 + (minute % 600) * 10 });
    inDemo(60_000, measure);
  }
  measure();
}
