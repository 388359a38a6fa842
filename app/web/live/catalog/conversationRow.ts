/*
 * Turns a conversation row into a list entry and tells which scope it falls in. Kind and work type
 * are both derived from one type text, and `matchesScope` reads nothing but these two. Each entry
 * fits exactly one of work, groups and messages; any other scope name lets everything through.
 */
import { asRecord, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { numberOf, textOf } from './reading.ts';

export type CatalogConversationRow = Readonly<ReturnType<typeof conversationRow>>;

type WorkType = 'capability_booking' | 'agent_booking' | 'task';

export function conversationRow(answer: unknown) {
  const row = recordOrEmpty(answer);
  const type = textOf(row.bridgeType || row.bizType || row.type);
  const kind = kindOf(type);
  const workType = workTypeOf(type, row.serviceInbox === true);
  // The last message may be a record or a plain text; an empty one gives way to `preview`.
  const last = row.lastMessage || row.preview;
  const lastRecord = asRecord(last);
  // Destructuring takes the first whole character, not half of a surrogate pair. An empty text
  // yields nothing, so the default steps in.
  const [initial = '会'] = textOf(row.title || row.nickname);
  return {
    raw: row,
    id: textOf(row.conversationId || row.id || row.convId),
    title: textOf(row.title || row.nickname || row.name, '会话'),
    preview: textOf(lastRecord ? lastRecord.preview || lastRecord.content : last),
    // Hours and minutes of a text like 2024-05-01T09:30:00.
    time: textOf(row.lastMessageTime || row.updateTime).slice(11, 16),
    unread: numberOf(row.unreadCount) ?? 0,
    kind,
    workType,
    avatar: textOf(row.avatar || row.avatarUrl),
    avatarKind: 'initial',
    initial,
    subtitle: workType ? '工作会话' : kind === 'group' ? '群组' : '消息',
    archived: row.archived === true,
    readOnly: row.readOnly === true || row.canChat === false,
    virtualAssistant: type === 'assistant',
  };
}

export function matchesScope({ kind, workType }: CatalogConversationRow, scope: string): boolean {
  // Work comes before group: a task_group is of kind group but is listed under work only.
  if (scope === 'work') return workType !== null;
  if (scope === 'groups') return workType === null && kind === 'group';
  if (scope === 'messages') return workType === null && kind !== 'group';
  return true;
}

function kindOf(type: string): 'group' | 'notice' | 'contact' {
  if (type.includes('group')) return 'group';
  return /notification|system/.test(type) ? 'notice' : 'contact';
}

function workTypeOf(type: string, isServiceInbox: boolean): WorkType | null {
  // The inbox flag outranks the type. The anchors on service keep service_order out of this case,
  // so that it reaches the agent test below.
  if (isServiceInbox || /appointment|capability|^service$/.test(type)) return 'capability_booking';
  if (/aiagent|agent_service|service_order/.test(type)) return 'agent_booking';
  return /task|node|private_project/.test(type) ? 'task' : null;
}
