import { pickNumber, pickText, type Row, readPage, textsOf } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';

/** Something to do that came out of a talk. */
export type TodoItem = Readonly<ReturnType<typeof toTodoItem>>;
export type TodoScope = 'pending' | 'handled';
export type TodoAction = 'done' | 'cancel' | 'reopen';

const base = '/app-api/vizid/app/todo';

export const todoApi = {
  page: (status: TodoScope, pageNo: number, pageSize: number, signal?: AbortSignal) =>
    httpClient.get(`${base}/page`, { params: { status, pageNo, pageSize }, signal }).then(readPage(toTodoItem)),
  act: (id: BusinessId, action: TodoAction) => httpClient.post(`${base}/${pathPart(id)}/action`, { action }),
};

const statusTexts = ['待处理', '已完成', '已撤销'];

export function toTodoItem(row: Row) {
  const status = pickNumber(row, 'status') ?? -1;
  const isPending = status === 0;
  const conversationId = pickText(row, 'conversationId');
  const origin = [
    pickText(row, 'category') === 'im_message' && '来自聊天',
    timePart('截止', pickText(row, 'dueAt')),
    isPending ? timePart('创建于', pickText(row, 'createTime')) : timePart('处理于', pickText(row, 'updateTime', 'createTime')),
  ];
  return {
    ...textsOf(row, 'id', 'summary'),
    title: pickText(row, 'title') || '待办事项',
    isPending,
    statusText: statusTexts[status] ?? '待处理',
    metaText: origin.filter(Boolean).join(' · '),
    /** Empty when it is not known where it came from. */
    chatLink: /^\d+$/.test(conversationId) ? `/messages?conversation=${conversationId}` : '',
  };
}

const timePart = (name: string, time: string) => time && `${name} ${timeText(time)}`;
