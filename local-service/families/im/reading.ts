import { page } from '#local-service/core/answers.ts';
import type { Call, Endpoints } from '#local-service/core/family.ts';
import type { Fields } from '#local-service/core/fields.ts';
import { refuse } from '#local-service/core/refusal.ts';
import type { Chat } from './chat.ts';
import { lastSeq, type Message, receive, shownIn, unreadIn, type View } from './records.ts';

/** The list of conversations, their messages, and how far one has read. */
export function reading({ conversations, rows, enter }: Chat): Endpoints {
  const inboxOf = (userId: bigint) =>
    conversations
      .viewsOf(userId)
      .map(rows.conversation)
      .sort((one, other) => other.lastMessageTime.localeCompare(one.lastMessageTime));

  function received(call: Call, kind: 'delivered' | 'read') {
    const view = enter(call);
    const seq = call.body.id('seq');
    if (seq > lastSeq(view.conversation)) refuse(400, '回执位置超出会话');
    receive(view, kind, seq);
    return cursorsOf(view);
  }

  return {
    'GET im/inbox': ({ user }) => ({ list: inboxOf(user.id) }),
    'GET im/unread-count': ({ user }) => {
      const unread = { totalUnread: 0, imUnread: 0, notificationUnread: 0 };
      for (const { bridgeType, unreadCount } of inboxOf(user.id)) {
        unread.totalUnread += unreadCount;
        unread[bridgeType.endsWith('notice') ? 'notificationUnread' : 'imUnread'] += unreadCount;
      }
      return unread;
    },
    'GET im/conversation/:id': (call) => rows.detail(enter(call)),
    'GET im/task/:taskId/conversation': ({ user, path }) => {
      const conversation = conversations.about('task', path.id('taskId'));
      if (!conversation?.members.has(user.id)) return refuse(404, '该任务还没有任务群');
      return { conversationId: conversation.id, readOnly: conversation.readOnly ?? false };
    },

    'GET im/conversation/:id/messages/sync': (call) => {
      const view = enter(call);
      const { list, ...position } = syncPage(shownIn(view), call.query);
      return {
        ...position,
        list: list.map((message) => rows.message(view, message)),
        ...cursorsOf(view),
        currentSeq: lastSeq(view.conversation),
        clearedBeforeSeq: view.member.clearedSeq,
      };
    },
    /** The older way to read messages, without cursors. */
    'GET im/conversation/:id/messages': (call) => {
      const view = enter(call);
      return page(shownIn(view).toReversed(), call.query, (message) => rows.message(view, message));
    },
    'POST im/conversation/:id/read': (call) => received(call, 'read'),
    'POST im/conversation/:id/delivered': (call) => received(call, 'delivered'),

    'POST im/message-search': ({ user, body }) => {
      const keyword = body.text('keyword').toLowerCase();
      const conversationId = body.id('conversationId', null);
      const hits = conversations
        .viewsOf(user.id)
        .filter(({ conversation: { id } }) => conversationId === null || id === conversationId)
        .flatMap((view) =>
          shownIn(view)
            .filter(({ content, recalled }) => !recalled && content.toLowerCase().includes(keyword))
            .map((message) => ({
              ...rows.message(view, message),
              conversationId: view.conversation.id,
              conversationTitle: rows.titleOf(view),
            })),
        );
      return { list: hits.reverse().slice(0, body.number('limit', 30)) };
    },
  };
}

const cursorsOf = (view: View) => ({
  lastReadSeq: view.member.readSeq,
  lastDeliveredSeq: view.member.deliveredSeq,
  unreadCount: unreadIn(view).length,
});

/** The messages after or before a cursor, or the latest ones. */
function syncPage(shown: readonly Message[], query: Fields) {
  const limit = query.number('limit', 100);
  const afterSeq = query.id('afterSeq', null);
  const beforeSeq = query.id('beforeSeq', null);
  const rest = shown.filter(({ seq }) => (afterSeq === null || seq > afterSeq) && (beforeSeq === null || seq < beforeSeq));
  const list = afterSeq === null ? rest.slice(-limit) : rest.slice(0, limit);
  return {
    list,
    hasMore: rest.length > limit,
    direction: afterSeq === null ? 'backward' : 'forward',
    nextAfterSeq: list.at(-1)?.seq ?? afterSeq,
    nextBeforeSeq: list[0]?.seq ?? beforeSeq,
  };
}
