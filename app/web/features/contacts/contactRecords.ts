import { lastMessageOf, noMessages } from '#web/features/messaging/conversations.ts';
import { isSet, pickText, type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { type BusinessId, toBusinessId } from '#web/shared/api/businessId.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { stateInWords } from '#web/shared/format/statusLabels.ts';

/** What a person is to the viewer. "other" is a word of the service's that we do not know, and allows nothing. */
export type ContactRelation = keyof typeof relationLabels;

export type ContactPerson = Readonly<ReturnType<typeof toContactPerson>>;

/** Of a friend, or of a stranger who wants to write. */
export type ContactRequestKind = 'friend' | 'message';

export type ContactRequest = Readonly<ReturnType<ReturnType<typeof toContactRequest>>>;

/** Into private projects, or to capability appointments. */
export type ContactInvitationKind = 'projects' | 'appointments';

export type ContactInvitation = Readonly<ReturnType<ReturnType<typeof toContactInvitation>>>;

/** What a write says of its outcome; empty where it says nothing. */
export type ContactActionResult = Readonly<ReturnType<typeof toContactActionResult>>;

const firstPresent = (row: Row, names: readonly string[]) =>
  names.map((name) => row[name]).find((value) => value !== undefined && value !== null && value !== '');

export const readId = (row: Row, ...names: string[]): BusinessId => toBusinessId(firstPresent(row, names));

function readOptionalId(row: Row, ...names: string[]): BusinessId | '' {
  const value = firstPresent(row, names);
  return value === undefined ? '' : toBusinessId(value);
}

export const personId = (row: Row): BusinessId => readId(row, 'friendUserId', 'targetUserId', 'blockedUserId', 'userId', 'id');

const avatarOf = (row: Row) => pickText(row, 'avatarUrl', 'avatar');

const relationLabels = {
  none: '添加',
  friends: '发消息',
  outgoing_pending: '等待确认',
  incoming_pending: '待你处理',
  blocked: '不可添加',
  self: '本人',
  other: '',
};

export function toContactPerson(row: Row, relationByDefault: ContactRelation = 'none') {
  const person = toPerson(row);
  const relation = pickText(row, 'friendRelation', 'relation') || relationByDefault;
  return withRelation({ ...person, subtitle: person.subtitle || (relation === 'friends' ? '好友' : '') }, relation);
}

function toPerson(row: Row) {
  /** The user id. */
  const key = personId(row);
  return {
    key,
    name: pickText(row, 'remark', 'nickname', 'nickName', 'name', 'userName') || `用户${key}`,
    avatar: avatarOf(row),
    subtitle: pickText(row, 'phoneMasked', 'mobileMasked', 'capabilityTag', 'subtitle', 'taskTitle', 'nodeTitle'),
    conversationId: readOptionalId(row, 'convId', 'conversationId'),
    accountClosed: isSet(row, 'accountClosed'),
  };
}

/** The same person in another relation, with what the viewer may then do. */
export function withRelation(person: ReturnType<typeof toPerson>, word: string) {
  const relation: ContactRelation = isRelation(word) ? word : 'other';
  const isOpen = !person.accountClosed;
  return {
    ...person,
    relation,
    relationLabel: isOpen ? relationLabels[relation] || stateInWords(word, '') : '账号已注销',
    canRequest: isOpen && relation === 'none',
    canChat: isOpen && relation === 'friends',
    canProcessRequest: isOpen && relation === 'incoming_pending',
  };
}

const isRelation = (word: string): word is ContactRelation => Object.hasOwn(relationLabels, word);

const statusLabels = new Map([
  ['pending', '待处理'],
  ['accepted', '已加入'],
  ['rejected', '已拒绝'],
  ['left', '已退出'],
  ['expired', '已过期'],
  ['cancelled', '已取消'],
  ['revoked', '已撤销'],
]);

/** Of requests and invitations. */
export const invitationStatusLabel = (status: string): string => statusLabels.get(status) ?? stateInWords(status);

const requestSubtitles = { friend: '请求添加你为好友', message: '希望与你发起会话' };
const requestActions: readonly ('accept' | 'reject')[] = ['accept', 'reject'];

export const toContactRequest = (kind: ContactRequestKind) => (row: Row) => {
  const userId = readId(row, 'ownerUserId', 'senderUserId', 'userId');
  const status = pickText(row, 'friendStatus', 'status', 'requestStatus') || 'pending';
  return {
    key: readId(row, 'requestId', 'id'),
    userId,
    name: pickText(row, 'nickname', 'ownerNickname', 'senderNickname', 'nickName') || `用户${userId}`,
    avatar: avatarOf(row),
    subtitle: pickText(row, 'requestMessage', 'message') || requestSubtitles[kind],
    statusLabel: kind === 'friend' && status === 'accepted' ? '已通过' : invitationStatusLabel(status),
    kind,
    accountClosed: isSet(row, 'accountClosed'),
    allowedActions: status === 'pending' ? requestActions : [],
  };
};

export const toContactGroup = (row: Row) => ({
  /** The conversation. */
  key: readId(row, 'conversationId', 'convId', 'id'),
  name: pickText(row, 'title', 'name') || '群聊',
  avatar: avatarOf(row),
  subtitle: lastMessageOf(row) || pickText(row, 'preview') || noMessages,
});

const invitationActions: ReadonlyMap<string, readonly ('accept' | 'reject' | 'open' | 'leave')[]> = new Map([
  ['pending', ['accept', 'reject']],
  ['accepted', ['open', 'leave']],
]);

export const toContactInvitation = (kind: ContactInvitationKind) => (row: Row) => {
  const entityId = readId(row, kind === 'projects' ? 'taskId' : 'appointmentId');
  const inviterId = readOptionalId(row, 'inviterUserId');
  const inviter = pickText(row, 'inviterName', 'inviterNickname') || (inviterId ? `邀请人 ${inviterId}` : '邀请人');
  const status = pickText(row, 'inviteStatus', 'status');
  return {
    key: readId(row, 'id', 'invitationId'),
    /** The task or the appointment. */
    entityId,
    conversationId: readOptionalId(row, 'conversationId', 'convId'),
    name:
      kind === 'projects'
        ? pickText(row, 'taskTitle', 'title') || '内部项目'
        : pickText(row, 'title', 'appointmentTitle') || `预约 ${entityId}`,
    subtitle: [inviter, timeText(pickText(row, 'createTime', 'createdAt'), '')].filter(Boolean).join(' · '),
    statusLabel: invitationStatusLabel(status),
    kind,
    allowedActions: invitationActions.get(status) ?? [],
  };
};

/** Where an accepted invitation leads. */
export function invitationOpenTarget({ kind, entityId, conversationId, allowedActions }: ContactInvitation): string | undefined {
  if (!allowedActions.includes('open')) return undefined;
  if (conversationId) return `/messages?conversation=${conversationId}`;
  return kind === 'projects' ? `/tasks/${entityId}` : undefined;
}

export function toContactActionResult(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    conversationId: readOptionalId(row, 'conversationId', 'convId'),
    /** The group's owner has yet to let the user in. */
    pendingApproval: isSet(row, 'pendingApproval') || pickText(row, 'joinRequestId') !== '' || pickText(row, 'joinStatus') === 'pending',
  };
}
