import { pickText, readReceipt, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { RequestError } from '#web/shared/api/requestError.ts';
import type { AttachmentFields } from '#web/shared/files/attachmentUpload.ts';
import { formatBeijingTime } from '#web/shared/format/serviceTime.ts';
import { getTaskGroup } from '#web/shared/realtime/taskGroup.ts';
import { imDeviceId, newRequestId } from '#web/shared/session/sessionStore.ts';
import { type AiConsentPurpose, toAiConsentPurposes } from './aiConsent.ts';
import { sentMessageId } from './chatMessages.ts';
import { toConversationList, toFriendList } from './conversations.ts';
import {
  type PushPreference,
  toBlockedUsers,
  toJoinedGroup,
  toMessagePins,
  toMessageReports,
  toMessageSearchHits,
  toPushPreference,
  toSavedMessages,
  toTaskConversationRef,
  toUnreadSummary,
} from './imRecords.ts';
import type { MessageSeq } from './messageSeq.ts';

const im = '/app-api/vizid/app/im';
const conversation = (id: string) => `${im}/conversation/${pathPart(id)}`;

export interface SyncQuery {
  readonly afterSeq?: MessageSeq;
  readonly beforeSeq?: MessageSeq;
  readonly limit?: number;
}

export interface OutgoingMessage {
  readonly content: string;
  readonly contentType?: string;
  /** The same for every attempt at one message: the service takes it once. */
  readonly clientMessageId: string;
  readonly replyToMessageId?: string;
  readonly mentionUserIds?: readonly string[];
  readonly attachment?: AttachmentFields;
}

export interface BusinessCardMessage {
  readonly cardType: string;
  readonly entityId: string;
  /** The same for every attempt at one card. */
  readonly clientMessageId: string;
}

export interface ReportFields {
  readonly targetType: 'user' | 'message' | 'conversation' | 'group';
  readonly targetId: string;
  readonly conversationId: string;
  readonly reasonCode: string;
  readonly description: string;
  /** The same for every attempt at one report. */
  readonly requestKey: string;
}

export interface ScheduledSend {
  readonly content: string;
  readonly scheduledAt: Date;
  /** Without a sound at the others. */
  readonly silent: boolean;
  readonly replyToMessageId?: string | undefined;
  /** The same for every attempt at one message. */
  readonly clientMessageId: string;
}

/** Conversations, messages and what belongs to them. Answers whose reading takes more than themselves come as they are. */
export const imApi = {
  getInbox: (filter = 'all') => httpClient.get(`${im}/inbox`, { params: { filter } }).then(toConversationList),
  getUnreadCount: () => httpClient.get(`${im}/unread-count`).then(toUnreadSummary),
  getFriends: () => httpClient.get(`${im}/friends`).then(toFriendList),
  openFriendConversation: (userId: string) => httpClient.post(`${im}/friend/${pathPart(userId)}/conversation`),
  /** For `toConversationDetail`. */
  getConversationDetail: (id: string) => httpClient.get(conversation(id)),
  getTaskConversation: (taskId: string) => getTaskGroup(taskId).then(toTaskConversationRef),

  /** For `toMessageSyncPage`. */
  async syncMessages(id: string, { afterSeq, beforeSeq, limit = 100 }: SyncQuery = {}): Promise<unknown> {
    const params = { limit, afterSeq: afterSeq || undefined, beforeSeq: beforeSeq || undefined };
    try {
      return await httpClient.get(`${conversation(id)}/messages/sync`, { params });
    } catch (failure) {
      // An older service has only the plain list, which knows no cursors.
      if (afterSeq || beforeSeq || !isSyncEndpointMissing(failure)) throw failure;
      return httpClient.get(`${conversation(id)}/messages`, { params: { pageNo: 1, pageSize: limit } });
    }
  },
  sendMessage: (id: string, { contentType = 'text', replyToMessageId, mentionUserIds, attachment, ...message }: OutgoingMessage) =>
    httpClient
      .post(`${conversation(id)}/message`, {
        ...message,
        contentType,
        replyToMessageId: replyToMessageId || undefined,
        mentionUserIds: mentionUserIds?.length ? mentionUserIds : undefined,
        ...(attachment && { ...attachment, attachmentId: numericId(attachment.attachmentId) }),
      })
      .then(readReceipt(sentMessageId, (id) => id)),
  sendBusinessCard: (id: string, card: BusinessCardMessage) => httpClient.post(`${conversation(id)}/business-card`, card),
  markRead: (id: string, seq: MessageSeq, signal?: AbortSignal) =>
    httpClient.post(`${conversation(id)}/read`, { seq, deviceId: imDeviceId() }, { signal }),
  markDelivered: (id: string, seq: MessageSeq, signal?: AbortSignal) =>
    httpClient.post(`${conversation(id)}/delivered`, { seq, deviceId: imDeviceId() }, { signal }),
  recallMessage: (id: string, messageId: string) =>
    httpClient.post(`${conversation(id)}/recall`, { messageId, clientOperationId: newClientOperationId('recall') }),
  editMessage: (id: string, messageId: string, content: string) =>
    httpClient.post(`${conversation(id)}/edit`, { messageId, content, clientOperationId: newClientOperationId('edit') }),
  /** Removes the message from the viewer's own view. */
  hideMessage: (id: string, messageId: string) =>
    httpClient.post(`${conversation(id)}/message/hide`, { messageId, clientOperationId: newClientOperationId('hide') }),
  /** `clientMessageId` is the same for every attempt at one forwarding. */
  forwardMessages: (targetId: string, sourceConversationId: string, messageIds: readonly string[], clientMessageId: string) =>
    httpClient.post(`${conversation(targetId)}/forward`, { sourceConversationId, messageIds, mode: 'inline', clientMessageId }),
  searchMessages: (keyword: string, conversationId?: string) =>
    httpClient.post(`${im}/message-search`, { keyword, conversationId, limit: 30 }).then(toMessageSearchHits),

  toggleReaction: (id: string, messageId: string, reactionCode: string, active: boolean) =>
    httpClient.post(`${conversation(id)}/reaction`, {
      messageId,
      reactionCode,
      active,
      clientOperationId: newClientOperationId('reaction'),
    }),
  saveMessage: (id: string, messageId: string, later: boolean) => httpClient.post(`${conversation(id)}/message/save`, { messageId, later }),
  unsaveMessage: (id: string, messageId: string) => httpClient.post(`${conversation(id)}/message/${pathPart(messageId)}/unsave`),
  getSavedMessages: () => httpClient.get(`${im}/saved-messages`, { params: { limit: 50 } }).then(toSavedMessages),
  getMessagePins: (id: string) => httpClient.get(`${conversation(id)}/message-pins`).then(toMessagePins),
  /** An announcement must be acknowledged by everybody. */
  pinMessage: (id: string, messageId: string, announcement: boolean) =>
    httpClient.post(`${conversation(id)}/message-pin`, {
      messageId,
      announcement,
      readRequired: announcement,
      clientOperationId: newClientOperationId('pin'),
    }),
  acknowledgeMessagePin: (id: string, pinId: string) => httpClient.post(`${conversation(id)}/message-pin/${pathPart(pinId)}/ack`),
  removeMessagePin: (id: string, pinId: string) =>
    httpClient.post(`${conversation(id)}/message-pin/${pathPart(pinId)}/remove`, { clientOperationId: newClientOperationId('unpin') }),

  setPinned: (id: string, enabled: boolean) => httpClient.post(`${conversation(id)}/pin`, { enabled }),
  setMuted: (id: string, enabled: boolean) => httpClient.post(`${conversation(id)}/mute`, { enabled }),
  setArchived: (id: string, enabled: boolean) => httpClient.post(`${conversation(id)}/archive`, { enabled }),
  clearConversation: (id: string) => httpClient.post(`${conversation(id)}/clear`, { requestKey: newClientOperationId('clear') }),
  inviteMembers: (id: string, memberUserIds: readonly string[]) => httpClient.post(`${conversation(id)}/invite`, { memberUserIds }),
  /** Gives the token; empty when the service names none. */
  createInviteToken: (id: string) =>
    httpClient
      .post(`${conversation(id)}/invite-token`, {
        maxUses: 5,
        expiresAt: Date.now() + inviteLifetimeMs,
        requestKey: newClientOperationId('invite-token'),
      })
      .then((answer) => pickText(recordOrEmpty(answer), 'token', 'inviteToken', 'code')),
  joinByInviteToken: (token: string) => httpClient.post(`${im}/conversation/join-by-token`, { token }).then(toJoinedGroup),
  leaveConversation: (id: string) => httpClient.post(`${conversation(id)}/leave`),
  /** An answer of false or nothing leaves the change unconfirmed. */
  updateMemberRole: (id: string, userId: string, role: string) =>
    httpClient.post(`${conversation(id)}/member/${pathPart(userId)}/role`, { role }),
  transferOwner: (id: string, userId: string) =>
    httpClient.post(`${conversation(id)}/owner/transfer`, { newOwnerUserId: numericId(userId) }),
  removeMember: (id: string, userId: string) => httpClient.post(`${conversation(id)}/member/${pathPart(userId)}/remove`),

  /** For `toScheduledMessageItems`. */
  getScheduledMessages: () => httpClient.get(`${im}/scheduled-messages`, { params: { limit: 100 } }),
  scheduleMessage: (id: string, { scheduledAt, ...message }: ScheduledSend) =>
    httpClient.post(`${conversation(id)}/schedule`, {
      ...message,
      contentType: 'text',
      scheduledAt: formatBeijingTime(scheduledAt),
      clientTimezone: 'Asia/Shanghai',
    }),
  cancelScheduledMessage: (scheduledId: string) => httpClient.post(`${im}/scheduled-message/${pathPart(scheduledId)}/cancel`),

  getAiConsent: () => httpClient.get(`${im}/consent`).then(toAiConsentPurposes),
  revokeAiConsent: (purposeCode: string, scopeType: AiConsentPurpose['scopeType'], conversationId: string) =>
    httpClient.post(`${im}/consent/revoke`, {
      purposeCode,
      ...(scopeType === 'conversation' && conversationId ? { scopeType, conversationId } : { scopeType: 'user' }),
      policyVersion: 'im-ai-purpose-v1',
      sourceChannel: 'desktop_settings',
    }),
  blockUser: (userId: string) => httpClient.post(`${im}/friend/block`, { targetUserId: numericId(userId) }),
  unblockUser: (userId: string) => httpClient.post(`${im}/friend/unblock`, { targetUserId: numericId(userId) }),
  getBlockedUsers: () => httpClient.get(`${im}/friend/blocks`).then(toBlockedUsers),
  createReport: (report: ReportFields) => httpClient.post(`${im}/report`, report),
  getMyReports: () => httpClient.get(`${im}/reports`).then(toMessageReports),
  getPushPreference: (conversationId: string) =>
    httpClient.get(`${im}/push-preference`, { params: { conversationId } }).then(toPushPreference),
  updatePushPreference: (conversationId: string, preference: PushPreference) =>
    httpClient.post(`${im}/push-preference`, { conversationId, ...preference }),
};

const inviteLifetimeMs = 7 * 24 * 3_600_000;

export const newClientOperationId = (prefix: string) => `${prefix}-${newRequestId()}`.slice(0, 64);

/** The service wants these ids as numbers. One that a number cannot hold goes as text, or it would name somebody else. */
function numericId(id: string): number | string {
  const number = Number(id);
  return Number.isSafeInteger(number) ? number : id;
}

const isSyncEndpointMissing = (failure: unknown) =>
  failure instanceof RequestError &&
  (failure.code === 404 || /No static resource.*messages\/sync|Cannot (GET|POST).*messages\/sync/is.test(failure.message));
