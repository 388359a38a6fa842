import { pickNumber, pickText, type Row } from '#web/shared/api/answerReaders.ts';
import { readBusinessId } from '#web/shared/api/businessId.ts';
import { serviceNow } from '#web/shared/api/serviceClock.ts';
import { parseServiceTime, timeText } from '#web/shared/format/serviceTime.ts';
import { clampText, moneyText, textOr } from '#web/shared/format/text.ts';

/** A node that the user has taken, or a task taken as a whole. */
export type UndertakenTaskRow = Readonly<ReturnType<typeof toUndertakenTaskRow>>;

export function toUndertakenTaskRow(row: Row) {
  const kind = row.kind === 'whole' ? 'whole' : 'node';
  const taskId = pickText(row, 'taskId');
  const nodeId = pickText(row, 'nodeId');
  /** A value of `undertakenGroupOptions`. */
  const group = ['review', 'done'].find((name) => name === row.group) ?? 'progress';
  const statusText = cut(row.statusText, 8) || '进行中';
  const dueAt = parseServiceTime(row.deadlineText);
  return {
    kind,
    taskId,
    nodeId,
    key: pickText(row, 'key') || `${kind}-${kind === 'whole' ? taskId : nodeId}`,
    title: cut(row.taskTitle, 48) || (taskId ? `任务 #${taskId}` : '未命名任务'),
    nodeText: kind === 'whole' ? '整单交付：不拆节点，由你整体完成' : nodeTextOf(row),
    // Only in an internal project does work pay nothing.
    price: moneyText(pickNumber(row, 'amount') || '不涉及资金'),
    statusText,
    tone: toneOf(group, statusText),
    deadlineText: kind === 'whole' ? timeText(row.deadlineText, '未约定') : cut(row.deadlineText, 20) || '未约定',
    isLate: group === 'progress' && dueAt > 0 && dueAt < serviceNow(),
    group,
    nextAction: cut(row.nextAction, 6) || '查看',
  };
}

/** Amber is what waits for the user, and green what they have done: neither work that others come before, nor what was called off. */
function toneOf(group: string, statusText: string): string {
  if (group === 'review' || statusText === '待开始') return 'is-info';
  if (group === 'progress') return 'is-warning';
  return /关闭|取消/.test(statusText) ? '' : 'is-success';
}

/** Where the row's work is handed in; empty when its ids lead nowhere. */
export function deliveryLink({ kind, taskId, nodeId }: UndertakenTaskRow): string {
  if (!isId(taskId)) return '';
  if (kind === 'whole') return `/tasks/${taskId}/whole-delivery`;
  return isId(nodeId) ? `/tasks/${taskId}/nodes/${nodeId}/deliver` : `/tasks/${taskId}`;
}

const isId = (value: string) => 'id' in readBusinessId(value);

function nodeTextOf(row: Row): string {
  const place = pickText(row, 'nodeSeq');
  return (place && `节点 ${place} · `) + (cut(row.title, 40) || '未命名节点');
}

/** At most so many characters, the last of which then says that there were more. */
function cut(value: unknown, max: number): string {
  const text = textOr(value);
  return text.length > max ? clampText(text, '', max - 1) : text;
}
