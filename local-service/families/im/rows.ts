import { timeText } from '#local-service/core/clock.ts';
import type { User } from '#local-service/core/users.ts';
import { type Attachment, downloadPath } from '#local-service/families/files.ts';
import { type Business, type Collaboration, canSee, type Member, type Message, type Pin, peerOf, unreadIn, type View } from './records.ts';
import { rightsOf } from './rights.ts';

export const reactionCodes = ['like', 'heart', 'laugh', 'thanks'];

/** How the service tells a viewer of conversations and messages. */
export function createRows(users: ReadonlyMap<bigint, User>) {
  const nameOf = (userId: bigint) => users.get(userId)?.profile.nickname;
  const peerIn = ({ conversation, member }: View) => users.get(peerOf(conversation, member.userId) ?? 0n);
  const titleOf = (view: View) => view.conversation.title ?? peerIn(view)?.profile.nickname ?? '会话';

  /** What stands in the list and in the details alike. */
  function headOf(view: View) {
    const { id, bridgeType, readOnly = false, customerId, business } = view.conversation;
    const { userId, pinnedAt, muted, archived } = view.member;
    return {
      conversationId: id,
      bridgeType,
      title: titleOf(view),
      readOnly,
      pinned: pinnedAt > 0,
      muted,
      archived,
      businessContext: business && businessRow(business),
      ...(customerId && { cloudFde: true, customerName: customerId === userId ? undefined : nameOf(customerId) }),
    };
  }

  function previewOf({ conversation: { bridgeType, members } }: View, message: Message): string {
    const text = message.recalled ? '消息已撤回' : (previews[message.contentType] ?? message.content);
    const spoken = members.size > 2 && message.contentType !== 'system' && !bridgeType.endsWith('notice');
    return spoken ? `${nameOf(message.senderId)}：${text}` : text;
  }

  return {
    titleOf,

    conversation(view: View) {
      const { conversation, member } = view;
      const peer = conversation.bridgeType === 'friend' ? peerIn(view) : undefined;
      const last = conversation.messages.findLast((message) => canSee(message, member));
      const unread = unreadIn(view);
      return {
        ...headOf(view),
        avatarUrl: peer?.profile.avatarUrl,
        peerUserId: peer?.id,
        lastMessage: last && previewOf(view, last),
        lastMessageTime: timeText(last?.createdAt ?? conversation.createdAt),
        unreadCount: unread.length,
        mentionedMe: unread.some(({ mentions }) => mentions?.includes(member.userId)),
        pinnedOrder: member.pinnedAt * 1000,
      };
    },

    detail(view: View) {
      const { conversation, member } = view;
      const { manage, manageRoles, removeMembers } = rightsOf(view);
      return {
        ...headOf(view),
        description: conversation.description,
        viewerUserId: member.userId,
        viewerRole: member.role,
        canManageMembers: manage,
        groupCapabilities: { manageRoles, removeMembers },
        memberCount: conversation.members.size,
        members: [...conversation.members.values()].map(({ userId, role }) => {
          const { nickname, avatarUrl } = users.get(userId)?.profile ?? {};
          return { userId, role, nickname, avatarUrl };
        }),
        allowedReactionCodes: reactionCodes,
        allowedContentTypes: ['text', 'image', 'audio', 'video', 'file'],
      };
    },

    message(view: View, message: Message) {
      const { conversation, member } = view;
      const row = {
        messageId: message.id,
        seq: message.seq,
        clientMessageId: message.clientMessageId,
        contentType: message.contentType,
        createTime: timeText(message.createdAt),
        deliveryStatus: deliveryStatus(view, message),
        ...(message.contentType === 'system' || !users.has(message.senderId)
          ? { senderRole: 'system' }
          : {
              senderUserId: message.senderId,
              senderNickname: nameOf(message.senderId),
              senderRole: conversation.members.get(message.senderId)?.role ?? 'member',
            }),
      };
      if (message.recalled) return row;

      const { replyTo, forwardedFrom, businessCard: card } = message;
      return {
        ...row,
        title: message.title,
        content: message.content,
        edited: message.editedAt !== undefined,
        editedAt: message.editedAt && timeText(message.editedAt),
        mentionUserIds: message.mentions,
        reactionSummary: countsOf(message.reactions.values()),
        viewerReactionCode: message.reactions.get(member.userId),
        ...(replyTo && replyRow(replyTo, member)),
        forwardedFromConversationId: forwardedFrom?.conversationId,
        forwardedFromMessageId: forwardedFrom?.messageId,
        ...(message.attachment && attachmentRow(message.attachment)),
        businessCard: card && {
          cardType: cardTypes[card.type] ?? card.type,
          actionType: cardTypes[card.type] ?? card.type,
          entityId: card.id,
          title: card.title,
          summary: card.summary,
          verified: true,
        },
        collaborationCard: message.collaboration && collaborationRow(message.collaboration),
      };
    },

    pin({ conversation, member }: View, { id, message, announcement, pinnedBy, createdAt, readBy }: Pin) {
      return {
        pinId: id,
        messageId: message.id,
        announcement,
        readRequired: announcement,
        viewerAcknowledgedCurrentVersion: pinnedBy === member.userId || readBy.has(member.userId),
        currentVersionAcknowledgedCount: readBy.size,
        requiredAcknowledgementCount: announcement ? conversation.members.size - 1 : 0,
        pinnedBy,
        createdAt: timeText(createdAt),
        messageStatus: message.recalled ? 'recalled' : 'sent',
        summary: message.recalled ? undefined : message.content,
      };
    },
  };
}

/** Cards have names of their own for some things. */
const cardTypes: Readonly<Record<string, string>> = { appointment: 'order' };

const previews: Readonly<Record<string, string>> = { image: '[图片]', audio: '[语音]', video: '[视频]' };

/** Only the sender learns how far a message has come: as far as it came for everybody. */
function deliveryStatus({ conversation, member: { userId } }: View, message: Message): string {
  if (message.recalled) return 'recalled';
  const others = message.senderId === userId ? [...conversation.members.values()].filter((member) => member.userId !== userId) : [];
  const reachedAll = (cursor: 'readSeq' | 'deliveredSeq') =>
    others.length > 0 && others.every((member) => member[cursor] >= message.seq && member.userId !== message.withheldFrom);
  if (reachedAll('readSeq')) return 'read';
  return reachedAll('deliveredSeq') ? 'delivered' : 'sent';
}

function countsOf(codes: Iterable<string>) {
  const counts: Record<string, number> = {};
  for (const code of codes) counts[code] = (counts[code] ?? 0) + 1;
  return counts;
}

const businessRow = ({ type, id, title, status }: Business) => ({
  businessType: type,
  businessId: id,
  businessTitle: title,
  businessStatus: status,
});

const replyRow = (original: Message, member: Member) => ({
  replyToMessageId: original.id,
  replyToSenderUserId: original.senderId,
  ...(original.recalled || !canSee(original, member) ? { replyToUnavailable: true } : { replyToSummary: original.content }),
});

const attachmentRow = (attachment: Attachment) => ({
  attachmentId: attachment.id,
  attachmentName: attachment.name,
  attachmentMimeType: attachment.mimeType,
  attachmentByteSize: attachment.bytes.byteLength,
  attachmentScanStatus: attachment.scanStatus,
  attachmentMediaDurationMs: attachment.mediaDurationMs,
  attachmentDownloadUrl: downloadPath(attachment),
});

const collaborationRow = ({ id, type, title, status, itemCount, completedCount, dueAt }: Collaboration) => ({
  collaborationId: id,
  collaborationType: type,
  title,
  status,
  itemCount,
  completedCount,
  dueAt: timeText(dueAt),
  verified: true,
});
