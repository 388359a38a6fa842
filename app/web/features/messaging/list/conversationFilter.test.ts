import { expect, test } from 'vitest';
import { toConversationList } from '#web/features/messaging/conversations.ts';
import { type ConversationFilter, listConversations } from './conversationFilter.ts';

const conversations = toConversationList([
  { id: 1, title: '陈屿', type: 'friend', lastMessage: '好的' },
  { id: 2, title: '预售群', type: 'group', pinned: true, pinnedOrder: 5, unreadCount: 3 },
  { id: -1000, title: '平台通知', type: 'system' },
  { id: 4, title: '周以宁', type: 'service', cloudFde: true, pinned: true, pinnedOrder: 9 },
  { id: 5, title: '旧群', type: 'group', archived: true },
  { id: 6, title: '有回音的旧群', type: 'group', archived: true, unreadCount: 1 },
]);

test.each<[ConversationFilter, string, number[]]>([
  ['all', '', [4, 2, 1, -1000, 6]],
  ['unread', '', [2, 6]],
  ['group', '', [2, 6]],
  ['system', '', [-1000]],
  ['all', ' 云fde ', [4]],
  ['all', '好的', [1]],
  ['group', '好的', []],
  ['all', '旧群', [5, 6]],
])('the view %j with the search %j', (filter, search, ids) => {
  expect(listConversations(conversations, filter, search).map(({ id }) => Number(id))).toEqual(ids);
});
