import { expect, test, vi } from 'vitest';
import { agreedTime, formatBeijingTime, formatConversationTime, formatMessageTime, parseServiceTime, timeText } from './serviceTime.ts';

const nineInBeijing = Date.UTC(2024, 4, 1, 1, 0);

test.each([
  ['2024-05-01 09:00:00', nineInBeijing],
  ['2024-05-01T09:00', nineInBeijing],
  [agreedTime('2024-05-01T09:00'), nineInBeijing],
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
  expect([early, yesterday, '刚刚', ''].map(formatMessageTime)).toEqual(['05/01\u00a000:05', '04/30\u00a023:59', '刚刚', '']);
  vi.useRealTimers();
});

test('a record tells its time to the minute, by the clock of its reader', () => {
  const nine = new Date(2027, 0, 2, 9, 5, 30);
  const times = [nine.getTime(), Math.floor(nine.getTime() / 1000), nine.toISOString(), formatBeijingTime(nine), '2027-01-02', '下周', ''];
  expect(times.map((time) => timeText(time))).toEqual([...Array(4).fill('2027-01-02\u00a009:05'), '2027-01-02', '下周', '—']);
  expect(agreedTime('2027-01-02T14:00:00')).toBe('2027-01-02\u00a014:00');
});
