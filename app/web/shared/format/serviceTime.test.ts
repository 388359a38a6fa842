import { expect, test, vi } from 'vitest';
import { formatBeijingTime, formatConversationTime, formatMessageTime, parseServiceTime, zhTime } from './serviceTime.ts';

const nineInBeijing = Date.UTC(2024, 4, 1, 1, 0);

test.each([
  ['2024-05-01 09:00:00', nineInBeijing],
  ['2024-05-01T09:00', nineInBeijing],
  ['2024-05-01 09:00:00.6', nineInBeijing + 600],
  ['2024-05-01T01:00:00z', nineInBeijing],
  ['2024-05-01T03:00:00+0200', nineInBeijing],
  ['2024-05-01', nineInBeijing - 9 * 3_600_000],
  [nineInBeijing, nineInBeijing],
  [String(nineInBeijing / 1000), nineInBeijing],
  ['昨天', 0],
  ['', 0],
  [undefined, 0],
])('the service time %j', (value, time) => {
  expect(parseServiceTime(value)).toBe(time);
});

test('a time is written for the service in Beijing hours', () => {
  expect(formatBeijingTime(new Date(Date.UTC(2024, 11, 31, 20, 5, 9)))).toBe('2025-01-01 04:05:09');
});

test('a time of today is an hour, another one a date, and what is no time stays as it is', () => {
  vi.useFakeTimers({ now: new Date(2025, 4, 1, 23, 30) });
  const inService = (...parts: [number, number, number, number, number]) => formatBeijingTime(new Date(...parts));
  const [early, yesterday] = [inService(2025, 4, 1, 0, 5), inService(2025, 3, 30, 23, 59)];
  expect([early, yesterday, '刚刚', ''].map(formatConversationTime)).toEqual(['00:05', '04/30', '刚刚', '']);
  expect([early, yesterday, '刚刚', ''].map(formatMessageTime)).toEqual(['05/01 00:05', '04/30 23:59', '刚刚', '']);
  vi.useRealTimers();
});

test("a bill shows local time where the zone is known, and says so where the time is the service's own", () => {
  const local = (text: string) => new Date(text).toLocaleString('zh-CN', { hourCycle: 'h23' });
  expect(zhTime('2025-09-01T10:20:00')).toBe('2025-09-01 10:20:00（服务端时间）');
  for (const text of ['2025-09-01T10:20:00Z', '2025-09-01 10:20:00+0800', '2025-09-01']) expect(zhTime(text)).toBe(local(text));
  expect([zhTime('待定'), zhTime('')]).toEqual(['待定', '—']);
});
