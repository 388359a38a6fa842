import { afterEach, expect, test, vi } from 'vitest';
import { toCheckin, toPlan } from '#web/features/health/healthRecords.ts';
import { blankCheckin, checkinBody, todaysCount } from './checkinForm.ts';

afterEach(() => void vi.useRealTimers());

const plan = toPlan({ id: 9, planDate: '2026-06-02', items: [{ id: 1, key: 'sleep' }, { kind: 'water' }, { id: 3, key: 'diet' }] });
const form = { ...blankCheckin, tickedFor: '2026-06-02' };

test.each([
  ['nothing but the mood', form, { planItemIds: [], activities: [], moodScore: 3 }],
  ['an item without an id', { ...form, ticked: ['water', 'sleep'] }, { planItemIds: ['1'], activities: ['water', 'sleep'] }],
  ["what was ticked in yesterday's plan", { ...form, tickedFor: '2026-06-01', ticked: ['sleep'] }, { planItemIds: [], activities: [] }],
  ['an item that the plan has no more', { ...form, ticked: ['focus', 'diet'] }, { planItemIds: ['3'], activities: ['diet'] }],
  ['no steps at all', { ...form, steps: '0', note: '  ' }, { stepsCount: 0, checkinNote: undefined }],
  ['steps that nobody has counted', { ...form, note: ' 走路来的 ' }, { stepsCount: undefined, checkinNote: '走路来的' }],
])('%s', (_name, filled, body) => {
  expect(checkinBody(plan, filled)).toMatchObject({ planId: '9', checkinKind: 'daily', ...body });
});

test('a day begins at midnight in Shanghai', () => {
  vi.useFakeTimers({ now: Date.parse('2026-06-01T16:20:00Z'), toFake: ['Date'] });
  const times = ['2026-06-02 00:10:00', '2026-06-01 23:30:00', '刚刚'];
  expect(todaysCount(times.map((createTime) => toCheckin({ createTime })))).toBe(1);
});
