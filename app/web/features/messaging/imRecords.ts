import { imRowsOf, isSet, pickText, type Row, readImCount, recordOrEmpty, wholeCount } from '#web/shared/api/answerReaders.ts';
import { readBusinessId } from '#web/shared/api/businessId.ts';
import { shownFileName } from '#web/shared/files/attachments.ts';

/** The smaller records of the messenger: pins, saved messages, reports, hits, blocks, preferences and counts. */

export type MessagePin = Readonly<ReturnType<typeof toMessagePins>[number]>;
export type SavedMessage = Readonly<ReturnType<typeof toSavedMessages>[number]>;
export type MessageReport = Readonly<ReturnType<typeof toMessageReports>[number]>;
export type MessageSearchHit = Readonly<ReturnType<typeof toMessageSearchHits>[number]>;
export type PushPreference = Readonly<ReturnType<typeof toPushPreference>>;
export type UnreadSummary = Readonly<ReturnType<typeof toUnreadSummary>>;

export const toMessagePins = (answer: unknown) =>
  imRowsOf(answer)
    .map((row) => ({
      id: pickText(row, 'pinId', 'id'),
      messageId: pickText(row, 'messageId'),
      announcement: isSet(row, 'announcement'),
      readRequired: isSet(row, 'readRequired'),
      /** The viewer has acknowledged it as it stands now. */
      acknowledged: isSet(row, 'viewerAcknowledgedCurrentVersion', 'acknowledged', 'acked', 'viewerAcked'),
      acknowledgedCount: readImCount(row, 'currentVersionAcknowledgedCount', 'acknowledgedCount'),
      requiredAcknowledgementCount: readImCount(row, 'requiredAcknowledgementCount'),
      messageStatus: pickText(row, 'messageStatus'),
      summary: shownFileName(pickText(row, 'summary', 'content')),
    }))
    .filter(({ id }) => id);

const conversationIdNames = ['conversationId', 'conversation_id', 'convId'];
const titleOf = (row: Row) => pickText(row, 'conversationTitle', 'conversation_title', 'title') || '会话';

export const toSavedMessages = (answer: unknown) =>
  imRowsOf(answer)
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
  imRowsOf(answer)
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
  imRowsOf(answer)
    .map((row) => ({
      conversationTitle: titleOf(row),
      messageId: pickText(row, 'messageId', 'message_id', 'id'),
      seq: pickText(row, 'seq'),
      content: pickText(row, 'content', 'summary', 'highlight'),
      senderUserId: pickText(row, 'senderUserId', 'sender_user_id'),
      createdAt: pickText(row, 'createTime', 'create_time', 'createdAt'),
    }))
    .filter(({ messageId }) => messageId);

/** The ids of those whom the viewer has blocked. */
export const toBlockedUsers = (answer: unknown): readonly string[] =>
  imRowsOf(answer)
    .map((row) => pickText(row, 'blockedUserId', 'blocked_user_id', 'targetUserId', 'friendUserId', 'userId', 'user_id', 'id'))
    .filter(Boolean);

export function toPushPreference(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    notifyLevel: pickText(row, 'notifyLevel') || 'all',
    previewPolicy: pickText(row, 'previewPolicy') || 'sender_only',
    mentionQuietPolicy: pickText(row, 'mentionQuietPolicy') || 'respect',
  };
}

export function toUnreadSummary(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    total: wholeCount(readImCount(row, 'totalUnread', 'unreadCount', 'total')),
    im: wholeCount(readImCount(row, 'imUnread')),
  };
}

export function toTaskConversationRef(answer: unknown) {
  const row = recordOrEmpty(answer);
  const conversation = readBusinessId(row.conversationId);
  return 'id' in conversation ? { conversationId: conversation.id, readOnly: Boolean(row.readOnly) } : undefined;
}

/** The group that an invite token led to; without an id when the service names none. */
export function toJoinedGroup(answer: unknown) {
  const row = recordOrEmpty(answer);
  const conversation = readBusinessId(row.convId ?? row.conversationId);
  return { conversationId: 'id' in conversation ? conversation.id : undefined, alreadyMember: Boolean(row.alreadyMember) };
}
