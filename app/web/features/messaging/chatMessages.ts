import {
  asRecord,
  imRowsOf,
  isSet,
  partOrRow,
  pickText,
  type Row,
  readImCount,
  recordOrEmpty,
  wholeCount,
} from '#web/shared/api/answerReaders.ts';
import { readBusinessId } from '#web/shared/api/businessId.ts';
import { shownFileName } from '#web/shared/files/attachments.ts';
import { parseServiceTime } from '#web/shared/format/serviceTime.ts';

/** One message as it is shown. Always whole: what a message does not have is undefined or empty. */
export type ChatMessage = Readonly<ReturnType<typeof toChatMessage>>;
export type ReplyRef = Readonly<NonNullable<ReturnType<typeof toReplyRef>>>;
export type CollaborationCard = Readonly<NonNullable<ReturnType<typeof toCollaborationCard>>>;
export type MessageAttachment = Readonly<NonNullable<ReturnType<typeof toMessageAttachment>>>;
export type BusinessCard = Readonly<NonNullable<ReturnType<typeof toBusinessCard>>>;

/** A page of messages with the viewer's cursors. Positions are empty where the service gives none. */
export type MessageSyncPage = Readonly<ReturnType<typeof toMessageSyncPage>>;

type MemberNames = ReadonlyMap<string, string>;

export function toMessageSyncPage(answer: unknown, viewerUserId = '', names: MemberNames = new Map()) {
  const page = recordOrEmpty(answer);
  return {
    messages: toChatMessages(answer, viewerUserId, names),
    lastReadSeq: pickText(page, 'lastReadSeq'),
    lastDeliveredSeq: pickText(page, 'lastDeliveredSeq'),
    unreadCount: wholeCount(readImCount(page, 'unreadCount')),
    hasMore: isSet(page, 'hasMore'),
    nextAfterSeq: pickText(page, 'nextAfterSeq'),
  };
}

const toChatMessages = (answer: unknown, viewerUserId: string, names: MemberNames): readonly ChatMessage[] =>
  imRowsOf(answer)
    .map((row) => toChatMessage(row, viewerUserId, names))
    .filter(({ id }) => id)
    .sort(compareMessages);

function toChatMessage(row: Row, viewerUserId: string, names: MemberNames) {
  const senderId = pickText(row, 'senderUserId', 'senderId', 'sender_user_id');
  const contentType = pickText(row, 'contentType', 'msgType', 'type') || 'text';
  const recalled = pickText(row, 'deliveryStatus', 'status').toLowerCase() === 'recalled';
  return {
    id: pickText(row, 'messageId', 'id'),
    /** Its position in the conversation as decimal text; empty when the service gives none. */
    seq: pickText(row, 'seq', 'messageSeq'),
    clientMessageId: pickText(row, 'clientMessageId', 'clientMsgId'),
    senderId,
    senderName:
      pickText(row, 'senderNickname', 'senderName', 'nickname') || (senderId ? (names.get(senderId) ?? `用户 #${senderId}`) : '系统'),
    senderRole: pickText(row, 'senderRole') || 'member',
    contentType,
    notificationTitle: (contentType === 'notification' && pickText(row, 'title', 'noticeTitle')) || undefined,
    createdAt: pickText(row, 'createTime', 'createdAt', 'sendTime'),
    mine: isSet(row, 'mine', 'self') || (senderId !== '' && senderId === viewerUserId),
    recalled,
    edited: isSet(row, 'edited'),
    deliveryStatus: pickText(row, 'deliveryStatus') || 'sent',
    forwarded: pickText(row, 'forwardedFromConversationId', 'forwardedFromMessageId') !== '',
    ...(recalled ? recalledContent : toContent(row)),
  };
}

const recalledContent: ReturnType<typeof toContent> = {
  content: '消息已撤回',
  reactionSummary: {},
  viewerReactionCode: '',
  replyTo: undefined,
  collaborationCard: undefined,
  attachment: undefined,
  businessCard: undefined,
};

const toContent = (row: Row) => ({
  content: toText(row) || '非文本消息',
  reactionSummary: toReactionSummary(row.reactionSummary),
  viewerReactionCode: pickText(row, 'viewerReactionCode'),
  replyTo: toReplyRef(row),
  collaborationCard: toCollaborationCard(recordOrEmpty(row.collaborationCard)),
  attachment: toMessageAttachment(row),
  businessCard: toBusinessCard(partOrRow(row, 'businessCard', 'card', 'cardSnapshot', 'metadata')),
});

/** A file that is sent without a word comes with its name as the text. */
function toText(row: Row): string {
  const text = pickText(row, 'content', 'text', 'message');
  return toMessageAttachment(row) ? shownFileName(text) : text;
}

/** How often each reaction code was given. */
const toReactionSummary = (value: unknown): Readonly<Record<string, number>> =>
  Object.fromEntries(
    Object.entries(recordOrEmpty(value))
      .filter(([, count]) => Number.isFinite(Number(count)))
      .map(([code, count]) => [code, wholeCount(Number(count))]),
  );

function toReplyRef(row: Row) {
  const messageId = pickText(row, 'replyToMessageId', 'replyMessageId');
  if (!messageId) return undefined;
  return {
    messageId,
    senderUserId: pickText(row, 'replyToSenderUserId'),
    summary: shownFileName(pickText(row, 'replyToSummary', 'replyToContent')) || '引用消息',
    unavailable: isSet(row, 'replyToUnavailable'),
  };
}

function toCollaborationCard(card: Row) {
  const collaborationId = pickText(card, 'collaborationId', 'id');
  if (!collaborationId) return undefined;
  return {
    /** "checklist" or "poll". */
    collaborationType: pickText(card, 'collaborationType', 'type') || 'checklist',
    title: pickText(card, 'title') || '协作事项',
    status: pickText(card, 'status', 'effectiveStatus'),
    itemCount: readImCount(card, 'itemCount', 'optionCount'),
    completedCount: readImCount(card, 'completedCount', 'voteCount'),
  };
}

function toMessageAttachment(row: Row) {
  const attachmentId = pickText(row, 'attachmentId');
  const downloadUrl = pickText(row, 'attachmentDownloadUrl', 'attachmentUrl');
  if (!attachmentId && !downloadUrl) return undefined;
  return {
    attachmentId,
    name: shownFileName(pickText(row, 'attachmentName')) || '聊天附件',
    mimeType: pickText(row, 'attachmentMimeType'),
    byteSize: readImCount(row, 'attachmentByteSize'),
    scanStatus: pickText(row, 'attachmentScanStatus'),
    transcodeStatus: pickText(row, 'attachmentTranscodeStatus'),
    moderationStatus: pickText(row, 'attachmentMediaModerationStatus'),
  };
}

function toBusinessCard(card: Row) {
  const type = pickText(card, 'cardType', 'businessType');
  const entityId = pickText(card, 'entityId', 'businessId', 'objectId');
  if (!type || !entityId) return undefined;
  return {
    type,
    title: pickText(card, 'title', 'cardTitle', 'businessTitle') || '业务卡片',
    summary: pickText(card, 'summary', 'description', 'statusText'),
    /** Only a verified card leads anywhere. */
    route: businessCardRoute(card),
  };
}

function businessCardRoute(card: Row): string | undefined {
  const action = pickText(card, 'actionType');
  if (card.verified !== true || (pickText(card, 'cardType') || action) !== action) return undefined;
  const entity = readBusinessId(card.entityId);
  const task = readBusinessId(card.taskId);
  if ('fault' in entity) return undefined;
  if (action === 'task') return `/tasks/${entity.id}`;
  if (action === 'order') return `/appointments/${entity.id}`;
  if ((action === 'node' || action === 'payment') && 'id' in task) return `/tasks/${task.id}/lifecycle`;
  return undefined;
}

/** Shown as a line of its own, not as somebody's message. */
export const isSystemNotice = ({ contentType, senderRole, recalled }: ChatMessage): boolean =>
  contentType === 'system' && senderRole === 'system' && !recalled;

/** Cards say it all, and a file sent without a word comes with its own name as the text. */
export const saysMoreThanItsParts = ({ businessCard, collaborationCard, attachment, content }: ChatMessage): boolean =>
  !businessCard && !collaborationCard && (!attachment || !['', '非文本消息', attachment.name].includes(content));

/** A message as one hears it: who says what. */
export function messageInWords(message: ChatMessage, translate: (text: string) => string): string {
  const { senderName, businessCard, collaborationCard, attachment, content, recalled } = message;
  const text = saysMoreThanItsParts(message) && (recalled ? translate(content) : content);
  const words = [attachment?.name, businessCard?.title, collaborationCard?.title, text].filter(Boolean).join(' ');
  return isSystemNotice(message) ? words : `${senderName}：${words}`;
}

/** By position; a message without one comes last. Then by time, then by id. */
export function compareMessages(one: ChatMessage, other: ChatMessage): number {
  if (!one.seq !== !other.seq) return one.seq ? -1 : 1;
  return (
    compareIdTexts(one.seq, other.seq) ||
    parseServiceTime(one.createdAt) - parseServiceTime(other.createdAt) ||
    compareIdTexts(one.id, other.id)
  );
}

/** Decimals by their value and before all other texts. */
function compareIdTexts(one: string, other: string): number {
  if (one === other) return 0;
  const [ones, others] = [digitsOf(one), digitsOf(other)];
  if (!ones || !others) return ones ? -1 : others ? 1 : one.localeCompare(other);
  return ones.length - others.length || (ones < others ? -1 : Number(ones > others));
}

const digitsOf = (text: string): string | undefined => /^0*(\d+)$/.exec(text)?.[1];

/** The id that the service gives to a message it took. */
export function sentMessageId(answer: unknown): string {
  const row = recordOrEmpty(answer);
  return pickText(row, 'messageId', 'id') || pickText(asRecord(row.message) ?? recordOrEmpty(row.event), 'messageId', 'id');
}
