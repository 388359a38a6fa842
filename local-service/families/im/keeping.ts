import { timeText } from '#local-service/core/clock.ts';
import { type Call, type Endpoints, once } from '#local-service/core/family.ts';
import { foundIn } from '#local-service/core/refusal.ts';
import { perUser } from '#local-service/core/users.ts';
import type { Chat } from './chat.ts';
import type { Message, Pin, View } from './records.ts';

interface Saved {
  readonly view: View;
  readonly message: Message;
  readonly later: boolean;
  readonly savedAt: number;
}

/** Messages that are not to be lost from sight: pinned for all, or saved for oneself. */
export function keeping({ clock, newId, conversations, rows, enter, enterTo, messageIn }: Chat): Endpoints {
  const savedOf = perUser(() => new Map<bigint, Saved>());

  const pinIn = ({ conversation }: View, { path }: Call) =>
    foundIn(conversation.pins, ({ id }) => id === path.id('pinId'), '置顶消息不存在或已取消');

  return {
    'GET im/conversation/:id/message-pins': (call) => {
      const view = enter(call);
      return { list: view.conversation.pins.map((pin) => rows.pin(view, pin)) };
    },
    'POST im/conversation/:id/message-pin': once('clientOperationId', (call) => {
      const view = enterTo('manage', call);
      const { user, body } = call;
      const message = messageIn(view, body.id('messageId'));
      const pin: Pin = {
        id: newId(),
        message,
        announcement: body.flag('announcement', false),
        pinnedBy: user.id,
        createdAt: clock.now(),
        readBy: new Set(),
      };
      view.conversation.pins.unshift(pin);
      conversations.changed(view.conversation, message, 'pin');
      return { pinId: pin.id };
    }),
    'POST im/conversation/:id/message-pin/:pinId/ack': (call) => {
      const view = enter(call);
      const pin = pinIn(view, call);
      if (pin.pinnedBy !== call.user.id) pin.readBy.add(call.user.id);
      conversations.changed(view.conversation, pin.message, 'pin');
    },
    'POST im/conversation/:id/message-pin/:pinId/remove': once('clientOperationId', (call) => {
      const { conversation, member } = enterTo('manage', call);
      const pin = pinIn({ conversation, member }, call);
      conversation.pins.splice(conversation.pins.indexOf(pin), 1);
      conversations.changed(conversation, pin.message, 'unpin');
    }),

    'GET im/saved-messages': ({ user, query }) => {
      const saved = [...savedOf(user.id).values()].reverse().slice(0, query.number('limit', 50));
      return {
        list: saved.map(({ view, message, later, savedAt }) => ({
          id: message.id,
          conversationId: view.conversation.id,
          messageId: message.id,
          conversationTitle: rows.titleOf(view),
          content: message.recalled ? '消息已撤回' : message.content,
          later,
          savedAt: timeText(savedAt),
          seq: message.seq,
        })),
      };
    },
    'POST im/conversation/:id/message/save': (call) => {
      const view = enter(call);
      const message = messageIn(view, call.body.id('messageId'));
      savedOf(call.user.id).set(message.id, { view, message, later: call.body.flag('later', false), savedAt: clock.now() });
      conversations.changed(view.conversation, message, 'saved', [call.user.id]);
    },
    'POST im/conversation/:id/message/:messageId/unsave': (call) => {
      const saved = savedOf(call.user.id).get(call.path.id('messageId'));
      if (!saved) return;
      savedOf(call.user.id).delete(saved.message.id);
      conversations.changed(saved.view.conversation, saved.message, 'unsaved', [call.user.id]);
    },
  };
}
