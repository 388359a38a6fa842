import { expect, test } from 'vitest';
import {
  toBlockedUsers,
  toJoinedGroup,
  toMessagePins,
  toMessageReports,
  toSavedMessages,
  toTaskConversationRef,
  toUnreadSummary,
} from './imRecords.ts';

test('a conversation that is named by no real id is none', () => {
  expect(toTaskConversationRef({ conversationId: '9007199254740993', readOnly: 1 })).toEqual({
    conversationId: '9007199254740993',
    readOnly: true,
  });
  expect([0, '012', undefined].map((conversationId) => toTaskConversationRef({ conversationId }))).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
  expect([toJoinedGroup({ convId: 5, alreadyMember: true }), toJoinedGroup({ conversationId: '0' })]).toEqual([
    { conversationId: '5', alreadyMember: true },
    { conversationId: undefined, alreadyMember: false },
  ]);
});

test('rows are read in either spelling, and left out when they name nothing', () => {
  expect(toSavedMessages({ rows: [{ message_id: 5, conv_id: 1, save_mode: 'LATER' }, { id: 6 }] })).toMatchObject([
    { messageId: '5', conversationTitle: '会话', content: '收藏内容', later: true },
  ]);
  expect(toMessagePins([{ pinId: 3, acked: 'true', content: '公告' }, {}])).toMatchObject([
    { id: '3', acknowledged: true, summary: '公告' },
  ]);
  expect(toMessageReports([{ id: 4 }, { reportNo: 5 }])).toMatchObject([{ id: '4', status: 'submitted' }]);
  expect(toBlockedUsers([{ id: 1, user_id: 2, blocked_user_id: 3 }])).toEqual(['3']);
  expect(toUnreadSummary({ totalUnread: 3.5, imUnread: -1 })).toEqual({ total: 4, im: 0 });
});
