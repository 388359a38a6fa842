/*
 * Turns messaging answers of unknown shape into the inbox rows, conversation details, members and
 * friends that the screens use. A detail is built on top of a summary, so the list is read first
 * and the detail answer then overrides what it knows better. Kind and business context are worked
 * out from loosely named fields by ordered tables in which the first match wins. Rows without an
 * id are dropped, and most other gaps become an empty text or a default, so callers rarely have to
 * check for missing values.
 */
import {
  imRowsOf,
  isSet,
  partOrRow,
  pickText,
  type Row,
  readImCount,
  recordOrEmpty,
  toStringList,
  wholeCount,
} from '#web/shared/api/answerReaders.ts';
import { shownFileName } from '#web/shared/files/attachments.ts';

/**
 * `direct` is also what a conversation gets when none of its type words is known.
 */
export type ConversationKind = 'health' | 'group' | 'task' | 'service' | 'system' | 'direct';

/** One row of the inbox. */
export type ConversationSummary = Readonly<ReturnType<typeof toSummary>>;

/** The business object that a conversation is about. */
export type BusinessContext = Readonly<NonNullable<ReturnType<typeof toBusinessContext>>>;

/**
 * Derived from the converter, so a field added there appears here without a second declaration.
 */
export type ConversationDetail = Readonly<ReturnType<typeof toConversationDetail>>;

export type ConversationMember = Readonly<ReturnType<typeof toConversationMembers>[number]>;

/**
 * The id filter runs last because `toSummary` accepts any row and leaves `id` empty when it finds
 * none. Rows keep the order of the answer.
 */
export const toConversationList = (answer: unknown): readonly ConversationSummary[] =>
  imRowsOf(answer)
    .map(toSummary)
    .filter(({ id }) => id);

function toSummary(row: Row) {
  // Empty when no name yields one; `toConversationList` then drops the row, so the title `会话 #`
  // without a number never reaches the inbox.
  const id = pickText(row, 'conversationId', 'convId', 'id');
  const cloudFde = isSet(row, 'cloudFde');
  const kind = conversationKindOf(row);
  // `customerName` serves as title only under `cloudFde`; otherwise the usual title names apply,
  // then the id. `canChat` needs three things at once: an id that does not start with `-`, a kind
  // other than `system`, and no `readOnly` flag. An id of `-12` therefore cannot be written to,
  // whatever its kind.
  return {
    id,
    cloudFde,
    title:
      (cloudFde && pickText(row, 'customerName')) || pickText(row, 'title', 'bridgeTitle', 'conversationTitle', 'name') || `会话 #${id}`,
    // That of a file is its name.
    summary: shownFileName(lastMessageOf(row) || pickText(row, 'lastMsgContent', 'summary', 'lastContent')) || noMessages,
    updatedAt: pickText(row, 'lastMessageTime', 'updateTime', 'updatedAt', 'createTime'),
    unreadCount: wholeCount(readImCount(row, 'unreadCount', 'unread')),
    kind,
    avatarUrl: pickText(row, 'avatarUrl', 'conversationAvatarUrl', 'avatar'),
    canChat: !id.startsWith('-') && kind !== 'system' && !isSet(row, 'readOnly'),
    pinned: isSet(row, 'pinned'),
    pinnedOrder: readImCount(row, 'pinnedOrder'),
    muted: isSet(row, 'muted'),
    archived: isSet(row, 'archived'),
    mentionedMe: isSet(row, 'mentionedMe'),
    businessContext: toBusinessContext(row),
  };
}

export const noMessages = '暂无消息';

/** The last message of an inbox row comes as its text or as a record with a preview. */
export const lastMessageOf = (row: Row): string =>
  pickText(row, 'lastMessage') || pickText(recordOrEmpty(row.lastMessage), 'preview', 'content');

/** The first row whose pattern occurs in the types of the conversation. */
const kindPatterns: readonly [pattern: RegExp, kind: ConversationKind][] = [
  [/health/, 'health'],
  [/group/, 'group'],
  [/task|project|node/, 'task'],
  [/service|capability|appointment/, 'service'],
  [/system|notification|assistant/, 'system'],
];

function conversationKindOf(row: Row): ConversationKind {
  // Joined with a space so that the end of one field and the start of the next cannot form a word
  // together.
  const types = ['bridgeType', 'bizType', 'conversationType', 'type'].map((name) => pickText(row, name));
  // The order of `kindPatterns` decides when several match: `bridgeType` "TASK" with `type`
  // "group" gives "task group", which is a `group` because that row stands before `task`. A type
  // such as "friend" matches nothing and becomes `direct`.
  return kindPatterns.find(([pattern]) => pattern.test(types.join(' ').toLowerCase()))?.[1] ?? 'direct';
}

/**
 * Gives undefined unless both a type and an id are found. `toConversationDetail` relies on that:
 * undefined there means that the context of the summary stays.
 */
function toBusinessContext(row: Row) {
  const source = partOrRow(row, 'businessContext', 'businessLink', 'context', 'bizContext', 'taskContext');
  // A bare `taskId` is enough to make the context a task; the other ids need a type beside them.
  const type = pickText(source, 'businessType', 'bizType', 'objectType', 'contextType') || (pickText(source, 'taskId') && 'task');
  const id = pickText(source, ...businessIdNames);
  if (!type || !id) return undefined;
  // The type keeps its spelling for the label, while the route is looked up in lower case because
  // the patterns are written that way.
  return {
    type,
    title: pickText(source, 'businessTitle', 'objectTitle', 'taskTitle', 'title') || '关联业务',
    status: pickText(source, 'businessStatus', 'objectStatus', 'workflowState', 'status'),
    route: businessContextRoute(type.toLowerCase(), id, source),
  };
}

/**
 * General ids stand before the specific ones. A context with both `businessId` and `taskId` takes
 * `businessId` as its id, though its route may still prefer the other.
 */
const businessIdNames = [
  'businessId',
  'bizId',
  'objectId',
  'taskId',
  'projectId',
  'nodeId',
  'appointmentId',
  'disputeId',
  'capabilityId',
  'serviceCapabilityId',
];

/** The first row whose pattern matches the type; the ids named there go before the context's own. */
const contextRoutes: readonly [type: RegExp, path: string, idNames: readonly string[]][] = [
  [/appointment|^order$/, '/appointments/', ['appointmentId', 'businessId']],
  [/dispute/, '/disputes/', []],
  [/task|project|^node$|^payment$/, '/tasks/', ['taskId', 'businessId']],
  [/capability|service/, '/capabilities/', []],
];

function businessContextRoute(type: string, id: string, source: Row): string | undefined {
  // An unknown type finds no row, and the empty array leaves `path` undefined, so the context has
  // no route. The order counts here too: "service_task" goes to `/tasks/`, since that row precedes
  // the one for services.
  const [, path, idNames] = contextRoutes.find(([pattern]) => pattern.test(type)) ?? [];
  // For type "payment" with `businessId` 3 and `taskId` 7 the context id is 3, but the row asks
  // for `taskId` first, so the route is `/tasks/7`. Encoding keeps a slash or question mark in an
  // id from changing the path.
  return path && idNames && path + encodeURIComponent(pickText(source, ...idNames) || id);
}

/** What the detail answer says, and the summary for what it leaves out. An empty answer gives the summary with defaults. */
export function toConversationDetail(answer: unknown, summary: ConversationSummary) {
  const row = recordOrEmpty(answer);
  // Converted before the result is built because the count below needs the number of usable
  // members.
  const members = toConversationMembers(row.members);
  const reactions = toStringList(row.allowedReactionCodes);
  // Tells a missing flag from one that is off: `pinned: false` in the answer overrides a pinned
  // summary, while null or no field keeps it. A plain `||` could never unpin.
  const flagOr = (name: 'pinned' | 'muted' | 'archived') => (row[name] == null ? summary[name] : isSet(row, name));
  // The summary is spread first, so `id`, `kind`, `canChat` and `unreadCount` come from it
  // unchanged. `memberCount` takes the larger number: 50 listed members with a count of 300 give
  // 300, and 2 members without a count give 2. `readOnly` holds if either source forbids writing.
  // An empty list of reactions is replaced by the four defaults.
  return {
    ...summary,
    bridgeType: pickText(row, 'bridgeType', 'type'),
    /** The viewer's rights in a group, such as `manageRoles` and `removeMembers`. */
    groupCapabilities: toFlagMap(row.groupCapabilities),
    cloudFde: isSet(row, 'cloudFde') || summary.cloudFde,
    title: (isSet(row, 'cloudFde') && pickText(row, 'customerName')) || pickText(row, 'title', 'bridgeTitle') || summary.title,
    avatarUrl: pickText(row, 'avatarUrl', 'conversationAvatarUrl', 'avatar') || summary.avatarUrl,
    description: pickText(row, 'description', 'introduction'),
    viewerUserId: pickText(row, 'viewerUserId', 'currentUserId'),
    /** A role word, or "成员", which grants nothing. */
    viewerRole: pickText(row, 'viewerRole', 'memberRole') || '成员',
    memberCount: Math.max(members.length, readImCount(row, 'memberCount')),
    readOnly: isSet(row, 'readOnly') || !summary.canChat,
    members,
    allowedReactionCodes: reactions.length > 0 ? reactions : ['like', 'heart', 'laugh', 'thanks'],
    canManageMembers: isSet(row, 'canManageMembers'),
    slowModeSeconds: readImCount(row, 'slowModeSeconds'),
    pinned: flagOr('pinned'),
    muted: flagOr('muted'),
    archived: flagOr('archived'),
    businessContext: toBusinessContext(row) ?? summary.businessContext,
  };
}

/**
 * The nickname stays empty when there is none; `memberName`, `mentionName` and `memberNameMap`
 * each treat that case differently. Members without a user id are dropped, so the ids can serve as
 * keys.
 */
const toConversationMembers = (members: unknown) =>
  imRowsOf(members)
    .map((row) => ({
      userId: pickText(row, 'userId', 'memberUserId', 'id'),
      role: pickText(row, 'role', 'memberRole') || 'member',
      nickname: pickText(row, 'nickname', 'nickName', 'name'),
      avatarUrl: pickText(row, 'avatarUrl', 'avatar'),
      muteUntil: pickText(row, 'muteUntil'),
    }))
    .filter(({ userId }) => userId);

/**
 * Keeps real booleans only: a right given as "true" or 1 is left out, and looking it up gives
 * undefined.
 */
const toFlagMap = (value: unknown): Readonly<Record<string, boolean>> =>
  Object.fromEntries(Object.entries(recordOrEmpty(value)).filter((entry): entry is [string, boolean] => typeof entry[1] === 'boolean'));

export const memberName = ({ nickname, userId }: ConversationMember): string => nickname || `用户 #${userId}`;

/** What stands behind the @ in a text that speaks to somebody. */
export const mentionName = ({ nickname, userId }: ConversationMember): string => nickname || `用户${userId}`;

/**
 * With an empty `viewerUserId` nobody is left out, because no member has an empty id.
 */
export const othersIn = ({ members, viewerUserId }: ConversationDetail): readonly ConversationMember[] =>
  members.filter(({ userId }) => userId !== viewerUserId);

/** Whom the viewer talks to: the other one of two, else the first of the others. */
export const peerIn = (detail: ConversationDetail): ConversationMember | undefined => othersIn(detail)[0];

/** What the members call themselves, by user id. */
export const memberNameMap = (members: readonly ConversationMember[]): ReadonlyMap<string, string> =>
  new Map(members.filter(({ nickname }) => nickname).map(({ userId, nickname }) => [userId, nickname]));

export function toFriendList(answer: unknown) {
  const { friends, list } = recordOrEmpty(answer);
  // `??` passes over null and missing fields but not over an empty array, so `friends: []` means
  // no friends and `list` is not consulted. Placeholder names are numbered before the filter: if
  // the second of three rows has no id and the third no name, the third is still `联系人 3`.
  return imRowsOf(friends ?? list ?? answer)
    .map((row, position) => ({
      id: pickText(row, 'friendUserId', 'userId', 'peerUserId', 'id'),
      name: pickText(row, 'nickname', 'nickName', 'name', 'displayName') || `联系人 ${position + 1}`,
      avatarUrl: pickText(row, 'avatarUrl', 'avatar'),
    }))
    .filter(({ id }) => id);
}
