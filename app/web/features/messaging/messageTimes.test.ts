import { expect, test, vi } from 'vitest';
import { formatBeijingTime } from '#web/shared/format/serviceTime.ts';
import { formatConversationTime, formatMessageTime } from './messageTimes.ts';

test('a time of today is an hour, another one a date, and what is no time stays as it is', () => {
  vi.useFakeTimers({ now: new Date(2025, 4, 1, 23, 30) });
  const inService = (...parts: [number, number, number, number, number]) => formatBeijingTime(new Date(...parts));
  const [early, yesterday] = [inService(2025, 4, 1, 0, 5), inService(2025, 3, 30, 23, 59)];
  expect([early, yesterday, '刚刚', ''].map(formatConversationTime)).toEqual(['00:05', '04/30', '刚刚', '']);
  expect([early, yesterday, '刚刚', ''].map(formatMessageTime)).toEqual(['05/01 00:05', '04/30 23:59', '刚刚', '']);
  vi.useRealTimers();
});
