import { parseServiceTime } from '#web/shared/format/serviceTime.ts';

const day = { month: '2-digit', day: '2-digit' } as const;
const clock = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;
const dayForm = new Intl.DateTimeFormat('zh-CN', day);
const clockForm = new Intl.DateTimeFormat('zh-CN', clock);
const dayAndClockForm = new Intl.DateTimeFormat('zh-CN', { ...day, ...clock });

/** For lists: the hour today, the date on other days. What is no time is shown as it is. */
export function formatConversationTime(text: string): string {
  const time = parseServiceTime(text);
  const isToday = new Date(time).toDateString() === new Date().toDateString();
  return time ? (isToday ? clockForm : dayForm).format(time) : text;
}

export function formatMessageTime(text: string): string {
  const time = parseServiceTime(text);
  return time ? dayAndClockForm.format(time) : text;
}
