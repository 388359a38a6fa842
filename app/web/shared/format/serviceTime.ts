import { lazyFormatter } from './lazyFormatter.ts';
import { textOr } from './text.ts';

/** The service writes its times in Beijing's hours and names no zone. */

/** A time of the service in milliseconds; 0 when there is none or it cannot be read. */
export function parseServiceTime(value: unknown): number {
  const text = String(value ?? '').trim();
  if (/^\d{10}$/.test(text)) return Number(text) * 1000;
  if (/^\d{11,13}$/.test(text)) return Number(text);
  const time = /\d[T\s]\d/.test(text) ? text.replace(/\s/, 'T') : `${text}T00:00`;
  const zone = /(Z|[+-]\d\d:?\d\d)$/i.test(time) ? '' : '+08:00';
  return Date.parse(time + zone) || 0;
}

/** The form in which the service takes a time. */
export function formatBeijingTime(time: Date): string {
  const inBeijing = new Date(time.getTime() + 8 * 3_600_000);
  return inBeijing.toISOString().slice(0, 19).replace('T', ' ');
}

/**
 * The one way to write the time of a record: "2027-01-02 15:04", by the clock of whoever reads it.
 * A day without an hour stays that day, and what is no time is shown as it is.
 */
export function timeText(value: unknown, missing = '—'): string {
  const text = textOr(value, missing);
  const time = /^\d{4}-\d\d-\d\d$/.test(text) ? 0 : parseServiceTime(text);
  return time ? inOneLine(recordForm().format(time)) : text;
}

/** How long there still is until a deadline, or how long ago it was. */
export function timeLeft(ms: number): { readonly text: string; readonly ms: number } {
  const minutes = Math.ceil(Math.abs(ms) / 60_000);
  const [days, hours] = [Math.floor(minutes / 1440), Math.floor((minutes % 1440) / 60)];
  const parts = [days && `${days} 天`, hours && `${hours} 小时`, days === 0 && `${minutes % 60} 分钟`].filter(Boolean);
  return { text: `${ms < 0 ? '已逾期' : '剩余'} ${parts.join(' ')}`, ms };
}

/** A time that two sides have agreed on, in the same form. It is not converted: it stays in Beijing time, as they chose it. */
export const agreedTime = (text: string): string => inOneLine(text.replace('T', ' ').slice(0, 16));

const day = { month: '2-digit', day: '2-digit' } as const;
const clock = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;
/** The Swedish form is "2027-01-02 15:04". */
const recordForm = lazyFormatter(() => new Intl.DateTimeFormat('sv-SE', { dateStyle: 'short', timeStyle: 'short' }));
const dayForm = lazyFormatter(() => new Intl.DateTimeFormat('zh-CN', day));
const clockForm = lazyFormatter(() => new Intl.DateTimeFormat('zh-CN', clock));
const dayAndClockForm = lazyFormatter(() => new Intl.DateTimeFormat('zh-CN', { ...day, ...clock }));

/** For lists: the hour today, the date on other days. What is no time is shown as it is. */
export function formatConversationTime(text: string): string {
  const time = parseServiceTime(text);
  const isToday = new Date(time).toDateString() === new Date().toDateString();
  return time ? (isToday ? clockForm() : dayForm()).format(time) : text;
}

export function formatMessageTime(text: string): string {
  const time = parseServiceTime(text);
  return time ? inOneLine(dayAndClockForm().format(time)) : text;
}

/** A day and its hour stay together where the text around them breaks. */
const inOneLine = (time: string) => time.replace(' ', '\u00a0');
