import { randomUUID } from 'node:crypto';
import type { Core } from '#local-service/core/family.ts';
import type { People } from './people.ts';
import { type Conversation, type Draft, lastSeq, type Message, peerOf, type Role, readersOf, type View } from './records.ts';

type Setup = Omit<Conversation, 'id' | 'createdAt' | 'firstSeq' | 'members' | 'messages' | 'pins'> &
  Partial<Pick<Conversation, 'id' | 'createdAt' | 'firstSeq'>>;

/** All conversations. What is written through here is told to the windows of those who see it. */
export function createConversations({ users, clock, newId, publish }: Core, people: People) {
  const conversations: Conversation[] = [];
  const sent = new Map<string, Message>();
  const sentKey = (senderId: bigint, clientMessageId: string) => `${senderId} ${clientMessageId}`;

  const viewsOf = (userId: bigint): View[] =>
    conversations.flatMap((conversation) => {
      const member = conversation.members.get(userId);
      return member ? [{ conversation, member }] : [];
    });

  /** The conversation of these two, when they have one. */
  const direct = (one: bigint, other: bigint) =>
    conversations.find(({ bridgeType, members }) => bridgeType === 'friend' && members.has(one) && members.has(other));

  function open(setup: Setup, roles: readonly (readonly [userId: bigint, role: Role])[]): Conversation {
    const conversation = { id: newId(), createdAt: clock.now(), firstSeq: 1n, ...setup, members: new Map(), messages: [], pins: [] };
    for (const [userId, role] of roles) join(conversation, userId, role);
    conversations.push(conversation);
    return conversation;
  }

  function join(conversation: Conversation, userId: bigint, role: Role = 'member') {
    const seq = lastSeq(conversation);
    const cursors = { readSeq: seq, deliveredSeq: seq, clearedSeq: seq };
    conversation.members.set(userId, { userId, role, ...cursors, pinnedAt: 0, muted: false, archived: false });
  }

  /** Members are mentioned by id, or by an @ and their name in the text. */
  const mentionsIn = ({ members }: Conversation, { content, mentions = [] }: Draft) =>
    content.includes('@')
      ? [...members.keys()].filter((id) => mentions.includes(id) || content.includes(`@${users.get(id)?.profile.nickname}`))
      : mentions;

  /** Writes a message without telling anybody. */
  function add(conversation: Conversation, senderId: bigint, draft: Draft, createdAt = clock.now()): Message {
    const peerId = conversation.bridgeType === 'friend' ? peerOf(conversation, senderId) : undefined;
    const message: Message = {
      ...draft,
      contentType: draft.contentType ?? 'text',
      clientMessageId: draft.clientMessageId ?? randomUUID(),
      mentions: mentionsIn(conversation, draft),
      id: newId(),
      seq: lastSeq(conversation) + 1n,
      senderId,
      createdAt,
      withheldFrom: peerId && people.blocksOf(peerId).has(senderId) ? peerId : undefined,
      hiddenBy: new Set(),
      reactions: new Map(),
      recalled: false,
    };
    conversation.messages.push(message);
    sent.set(sentKey(senderId, message.clientMessageId), message);
    const readers = () => (message.recalled ? [] : readersOf(conversation, message));
    message.attachment?.posts.push({ conversationId: conversation.id, readers });
    return message;
  }

  function post(conversation: Conversation, senderId: bigint, draft: Draft): Message {
    const message = add(conversation, senderId, draft);
    const { seq, clientMessageId } = message;
    for (const userId of readersOf(conversation, message)) {
      publish(userId, { type: 'im.message', conversationId: conversation.id, seq, senderUserId: senderId, clientMessageId });
    }
    return message;
  }

  return {
    viewsOf,
    open,
    join,
    add,
    post,

    /** A line in the conversation about what somebody did. */
    tell: (conversation: Conversation, actorId: bigint, content: string) =>
      void post(conversation, actorId, { content, contentType: 'system' }),

    /** The message that this sender sent under this id before. */
    sentAs: (senderId: bigint, clientMessageId: string) => sent.get(sentKey(senderId, clientMessageId)),

    changed(conversation: Conversation, message: Message, mutation: string, userIds = readersOf(conversation, message)) {
      const frame = { type: 'im.message_mutation', conversationId: conversation.id, messageId: message.id, mutation };
      for (const userId of userIds) publish(userId, frame);
    },

    /** The conversation that belongs to a business object. */
    about: (type: string, id: bigint) => conversations.find(({ business }) => business?.type === type && business.id === id),
    direct,
    openDirect: (one: bigint, other: bigint) =>
      direct(one, other) ??
      open({ bridgeType: 'friend' }, [
        [one, 'member'],
        [other, 'member'],
      ]),
  };
}
