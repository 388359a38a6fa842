/*
 * Turns the service's answer about a time limit into a checked record, and that record into words,
 * a tone and a running countdown. The hook supplies the seconds still left, which the tone and the
 * text take as an argument beside the record. Rows of a list do without the hook and show the
 * seconds as they were read.
 */
import { useEffect, useState } from 'react';
import { asRecord, pickNumber, pickText } from '#web/shared/api/answerReaders.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';

export type AppointmentDeadline = Readonly<NonNullable<ReturnType<typeof toDeadline>>>;

const kinds = new Map([
  ['payment', { limit: '付款时限', waiting: '待付款' }],
  ['provider_confirm', { limit: '接单时限', waiting: '待接单' }],
  ['reschedule_reply', { limit: '改期答复时限', waiting: '待答复改期' }],
  ['delivery', { limit: '交付时限', waiting: '待交付' }],
  ['supplement', { limit: '补充交付时限', waiting: '待补充交付' }],
  ['auto_accept', { limit: '验收时限', waiting: '待验收' }],
]);
const otherKind = { limit: '当前时限', waiting: '当前节点' };

/** The next time limit of an appointment. Without a time there is none. */
export function toDeadline(value: unknown) {
  const row = asRecord(value);
  const at = row && pickText(row, 'at');
  if (!at) return undefined;
  const kind = pickText(row, 'kind').toLowerCase();
  const { limit, waiting } = kinds.get(kind) ?? otherKind;
  // A missing number counts as 0, a negative one is raised to 0 and fractions are cut: 90.7
  // becomes 90. Where the answer has no boolean `overdue`, 0 here means overdue.
  const remainingSeconds = Math.max(0, Math.floor(pickNumber(row, 'remainingSeconds') ?? 0));
  return {
    kind,
    at: timeText(at),
    limit,
    waiting,
    /** When the appointment was read. */
    remainingSeconds,
    isOverdue: typeof row.overdue === 'boolean' ? row.overdue : remainingSeconds === 0,
    /** What happens when it passes. */
    consequence: pickText(row, 'consequence'),
  };
}

export function deadlineTone({ isOverdue }: AppointmentDeadline, seconds: number): 'danger' | 'warning' | 'blue' {
  // The seconds may run out on the page while the record still says that it is not overdue, so
  // either one is enough. At 3600 the tone is already a warning, at 3601 still blue.
  if (isOverdue || seconds === 0) return 'danger';
  return seconds <= 3600 ? 'warning' : 'blue';
}

export const remainingText = ({ isOverdue }: AppointmentDeadline, seconds: number): string =>
  isOverdue || seconds === 0 ? '已超期' : `剩余 ${durationText(seconds)}`;

/** For rows of a list. */
export const appointmentDeadlineText = (deadline: AppointmentDeadline | undefined): string =>
  deadline ? `${deadline.waiting} · ${remainingText(deadline, deadline.remainingSeconds)}` : '';

function durationText(seconds: number): string {
  // At most two units are shown. 90,061 seconds split into 1, 1, 1 and 1 and read "1 天 1 小时";
  // 3,725 read "1 小时 02 分" and 65 read "1 分 05 秒".
  const [days, hours, minutes, rest] = [
    Math.floor(seconds / 86_400),
    Math.floor(seconds / 3600) % 24,
    Math.floor(seconds / 60) % 60,
    seconds % 60,
  ];
  const twoDigits = (count: number) => String(count).padStart(2, '0');
  if (days > 0) return hours > 0 ? `${days} 天 ${hours} 小时` : `${days} 天`;
  if (hours > 0) return `${hours} 小时 ${twoDigits(minutes)} 分`;
  return minutes > 0 ? `${minutes} 分 ${twoDigits(rest)} 秒` : `${rest} 秒`;
}

/** The seconds that are left now. Far from the end they are counted by the minute. */
export function useAppointmentCountdown(deadline: AppointmentDeadline | undefined): number {
  const seconds = deadline?.remainingSeconds ?? 0;
  // Another reading with the same time left goes on counting where this one was.
  const key = deadline ? `${deadline.limit} ${deadline.at} ${seconds}` : '';
  // The count carries the key of its reading. After a new reading the old count no longer matches
  // and is taken as 0 at once, before the first tick of the new timer.
  const [elapsed, setElapsed] = useState({ key, seconds: 0 });
  useEffect(() => {
    if (!key || seconds === 0) return;
    const start = Date.now();
    // Measured from the start by the clock, not added up tick by tick, so late ticks lose no time.
    const count = () => setElapsed({ key, seconds: Math.floor((Date.now() - start) / 1000) });
    const timer = setInterval(count, seconds < 3600 ? 1000 : 60_000);
    return () => clearInterval(timer);
  }, [key, seconds]);
  return Math.max(0, seconds - (elapsed.key === key ? elapsed.seconds : 0));
}
