import type { Chat } from '#local-service/families/im/chat.ts';
import { type Conversation, type Message, receive } from '#local-service/families/im/records.ts';

const answers = ['好的，收到。', '我看一下，稍后回你。', '可以，就按这个来。', '没问题，今天内给你。'];

/** In a demo, members whom nobody plays get what is written, read it, and answer a friend. */
export function playPeers({ inDemo, control, conversations }: Chat, conversation: Conversation, message: Message) {
  const unplayed = () =>
    [...conversation.members.values()].filter(
      ({ userId }) => ![message.senderId, message.withheldFrom].includes(userId) && control.openSockets(userId) === 0,
    );

  for (const [afterMs, kind] of [
    [1_000, 'delivered'],
    [3_000, 'read'],
  ] as const) {
    inDemo(afterMs, () => {
      for (const member of unplayed()) receive({ conversation, member }, kind, message.seq);
    });
  }
  inDemo(7_000, () => {
    const [friend] = conversation.bridgeType === 'friend' ? unplayed() : [];
    const content = answers[Number(message.seq % BigInt(answers.length))] ?? '';
    if (friend) conversations.post(conversation, friend.userId, { content });
  });
}
