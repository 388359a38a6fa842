import type { Chat } from './chat.ts';
import { smallTalk } from './demo/smallTalk.ts';
import { type Collaboration, type Draft, receive } from './records.ts';

/** What tests let the other people of the messenger do. */
export const controlOf = ({ conversations, viewOf }: Chat) => ({
  /** The conversation of these two. */
  direct: (one: bigint, other: bigint) => conversations.openDirect(one, other).id,

  say(userId: bigint, conversationId: bigint, content: string, more?: Partial<Draft>) {
    return conversations.post(viewOf(userId, conversationId).conversation, userId, { ...more, content }).id;
  },

  /** Gets all messages so far, and reads them unless told otherwise. */
  receive(userId: bigint, conversationId: bigint, kind: 'delivered' | 'read' = 'read') {
    receive(viewOf(userId, conversationId), kind);
  },

  /** Lets the members talk for so many messages at once, without a hint to anybody. */
  fill(userId: bigint, conversationId: bigint, count: number) {
    const { conversation } = viewOf(userId, conversationId);
    const speakers = [...conversation.members.keys()];
    for (let index = 0; index < count; index += 1) {
      const speaker = speakers[index % speakers.length];
      if (speaker) conversations.add(conversation, speaker, { content: smallTalk(index) });
    }
  },

  /** Changes a poll or a checklist, as its members do. */
  collaborate(
    userId: bigint,
    conversationId: bigint,
    messageId: bigint,
    change: Partial<Pick<Collaboration, 'completedCount' | 'status'>>,
  ) {
    const { conversation } = viewOf(userId, conversationId);
    const message = conversation.messages.find(({ id }) => id === messageId);
    if (!message?.collaboration) return;
    Object.assign(message.collaboration, change);
    const { type, status } = message.collaboration;
    conversations.changed(conversation, message, `collaboration_${type}_${status === 'closed' ? 'closed' : 'updated'}`);
  },

  /** Puts a notice into the user's platform or health notices. */
  notify(userId: bigint, title: string, content: string, kind: 'system' | 'health' = 'system') {
    const view = conversations.viewsOf(userId).find(({ conversation }) => conversation.bridgeType === `${kind}_notice`);
    if (view) conversations.add(view.conversation, 0n, { contentType: 'notification', title, content });
  },
});
