import { isSet, pickText, type Row, readNumber, readRows, recordOrEmpty, wholeCount } from '#web/shared/api/answerReaders.ts';
import { type BusinessId, readBusinessId } from '#web/shared/api/businessId.ts';
import { shownFileName } from '#web/shared/files/attachments.ts';

/** What is saved of them together. */
export type PushChoice = Pick<PushPreference, 'notifyLevel' | 'previewPolicy' | 'mentionQuietPolicy'>;

export const pushChoiceOf = ({ notifyLevel, previewPolicy, mentionQuietPolicy }: PushPreference): PushChoice => ({
  notifyLevel,
  previewPolicy,
  mentionQuietPolicy,
});

/** The smaller records of the messenger: pins, saved messages, reports, hits, blocks, preferences and counts. */

export type MessagePin = Readonly<ReturnType<typeof toMessagePins>[number]>;
export type SavedMessage = Readonly<ReturnType<typeof toSavedMessages>[number]>;
export type MessageReport = Readonly<ReturnType<typeof toMessageReports>[number]>;
export type MessageSearchHit = Readonly<ReturnType<typeof toMessageSearchHits>[number]>;

export interface BlockedUser {
  readonly userId: string;
}

export type PushPreference = Readonly<ReturnType<typeof toPushPreference>>;

export interface UnreadSummary {
  readonly total: number;
  readonly im: number;
}

export interface TaskConversationRef {
  readonly conversationId: BusinessId;
  readonly readOnly: boolean;
}

/** The group that an invite token led to; without an id when the service names none. */
export interface JoinedGroup {
  readonly conversationId: BusinessId | undefined;
  readonly alreadyMember: boolean;
}

export const toMessagePins = (answer: unknown) =>
  readRows(answer)
    .map((row) => ({
      id: pickText(row, 'pinId', 'id'),
      messageId: pickText(row, 'messageId'),
      announcement: isSet(row, 'announcement'),
      readRequired: isSet(row, 'readRequired'),
      /** The viewer has acknowledged it as it stands now. */
      acknowledged: isSet(row, 'viewerAcknowledgedCurrentVersion', 'acknowledged', 'acked', 'viewerAcked'),
      acknowledgedCount: readNumber(row, 'currentVersionAcknowledgedCount', 'acknowledgedCount'),
      requiredAcknowledgementCount: readNumber(row, 'requiredAcknowledgementCount'),
      messageStatus: pickText(row, 'messageStatus'),
      summary: shownFileName(pickText(row, 'summary', 'content')),
    }))
    .filter(({ id }) => id);

const conversationIdNames = ['conversationId', 'conversation_id', 'convId'];
const titleOf = (row: Row) => pickText(row, 'conversationTitle', 'conversation_title', 'title') || '会话';

export const toSavedMessages = (answer: unknown) =>
  readRows(answer)
    .map((row) => ({
      conversationId: pickText(row, ...conversationIdNames),
      messageId: pickText(row, 'messageId', 'message_id'),
      conversationTitle: titleOf(row),
      content: pickText(row, 'content', 'summary') || '收藏内容',
      /** Marked for later handling. */
      later: isSet(row, 'later') || pickText(row, 'saveMode', 'save_mode').toLowerCase() === 'later',
      seq: pickText(row, 'seq'),
    }))
    .filter(({ messageId }) => messageId);

export const toMessageReports = (answer: unknown) =>
  readRows(answer)
    .map((row) => ({
      id: pickText(row, 'id'),
      reportNo: pickText(row, 'reportNo'),
      targetType: pickText(row, 'targetType'),
      conversationId: pickText(row, 'conversationId'),
      reasonCode: pickText(row, 'reasonCode'),
      status: pickText(row, 'reportStatus', 'status') || 'submitted',
      createdAt: pickText(row, 'createTime', 'createdAt'),
    }))
    .filter(({ id }) => id);

export const toMessageSearchHits = (answer: unknown) =>
  readRows(answer)
    .map((row) => ({
      conversationTitle: titleOf(row),
      messageId: pickText(row, 'messageId', 'message_id', 'id'),
      seq: pickText(row, 'seq'),
      content: pickText(row, 'content', 'summary', 'highlight'),
      senderUserId: pickText(row, 'senderUserId', 'sender_user_id'),
      createdAt: pickText(row, 'createTime', 'create_time', 'createdAt'),
    }))
    .filter(({ messageId }) => messageId);

export const toBlockedUsers = (answer: unknown): readonly BlockedUser[] =>
  readRows(answer)
    .map((row) => ({
      userId: pickText(row, 'blockedUserId', 'blocked_user_id', 'targetUserId', 'friendUserId', 'userId', 'user_id', 'id'),
    }))
    .filter(({ userId }) => userId);

export function toPushPreference(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    conversationId: pickText(row, 'conversationId'),
    notifyLevel: pickText(row, 'notifyLevel') || 'all',
    previewPolicy: pickText(row, 'previewPolicy') || 'sender_only',
    mentionQuietPolicy: pickText(row, 'mentionQuietPolicy') || 'respect',
  };
}

export function toUnreadSummary(answer: unknown): UnreadSummary {
  const row = recordOrEmpty(answer);
  return {
    total: wholeCount(readNumber(row, 'totalUnread', 'unreadCount', 'total')),
    im: wholeCount(readNumber(row, 'imUnread')),
  };
}

export function toTaskConversationRef(answer: unknown): TaskConversationRef | undefined {
  const row = recordOrEmpty(answer);
  const conversation = readBusinessId(row.conversationId);
  return 'id' in conversation ? { conversationId: conversation.id, readOnly: Boolean(row.readOnly) } : undefined;
}

export function toJoinedGroup(answer: unknown): JoinedGroup {
  const row = recordOrEmpty(answer);
  const conversation = readBusinessId(row.convId ?? row.conversationId);
  return { conversationId: 'id' in conversation ? conversation.id : undefined, alreadyMember: Boolean(row.alreadyMember) };
}
