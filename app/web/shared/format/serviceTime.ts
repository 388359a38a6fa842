import { lateForm } from './lateForm.ts';
import { textOr } from './text.ts';

/** The service writes its times in Beijing's hours and names no zone. */

/** A time of the service in milliseconds; 0 when there is none or it cannot be read. */
export function parseServiceTime(value: unknown): number {
  const text = String(value ?? '').trim();
  if (/^\d{10}$/.test(text)) return Number(text) * 1000;
  if (/^\d{11,13}$/.test(text)) return Number(text);
  const time = /\d[T ]\d/.test(text) ? text.replace(' ', 'T') : `${text}T00:00`;
  const zone = /(Z|[+-]\d\d:?\d\d)$/i.test(time) ? '' : '+08:00';
  return Date.parse(time + zone) || 0;
}

/** The form in which the service takes a time. */
export function formatBeijingTime(time: Date): string {
  const inBeijing = new Date(time.getTime() + 8 * 3_600_000);
  return inBeijing.toISOString().slice(0, 19).replace('T', ' ');
}

/** A time of the service to the minute, as it stands. */
export const minuteText = (time: string): string => time.replace('T', ' ').slice(0, 16);

/** To the second, by the clock of whoever reads it. What is no time is shown as it is. */
export function localDateTime(value: unknown, missing = '—'): string {
  const time = parseServiceTime(value);
  return time ? new Date(time).toLocaleString('zh-CN', { hourCycle: 'h23' }) : textOr(value, missing);
}

/** For accounts and bills, where the second counts: a time without a zone stays the service's own and says so. "—" when there is none. */
export function zhTime(text: string): string {
  if (!text) return '—';
  if (/^\d{4}-\d\d-\d\d[T ]/.test(text) && !/(Z|[+-]\d\d:?\d\d)$/.test(text)) return `${text.replace('T', ' ')}（服务端时间）`;
  const time = Date.parse(text);
  return Number.isNaN(time) ? text : new Date(time).toLocaleString('zh-CN', { hourCycle: 'h23' });
}

const day = { month: '2-digit', day: '2-digit' } as const;
const clock = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;
const dayForm = lateForm(() => new Intl.DateTimeFormat('zh-CN', day));
const clockForm = lateForm(() => new Intl.DateTimeFormat('zh-CN', clock));
const dayAndClockForm = lateForm(() => new Intl.DateTimeFormat('zh-CN', { ...day, ...clock }));

/** For lists: the hour today, the date on other days. What is no time is shown as it is. */
export function formatConversationTime(text: string): string {
  const time = parseServiceTime(text);
  const isToday = new Date(time).toDateString() === new Date().toDateString();
  return time ? (isToday ? clockForm() : dayForm()).format(time) : text;
}

export function formatMessageTime(text: string): string {
  const time = parseServiceTime(text);
  return time ? dayAndClockForm().format(time) : text;
}
