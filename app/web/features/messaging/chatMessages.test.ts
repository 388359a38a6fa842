import { expect, test } from 'vitest';
import { isSystemNotice, sentMessageId, toMessageSyncPage } from './chatMessages.ts';
import { toConversationList } from './conversations.ts';

const read = (...rows: object[]) =>
  toMessageSyncPage({ list: rows.map((row, index) => ({ messageId: index + 1, ...row })) }, '7', new Map([['42', '陈屿']])).messages;

test('a message is read under whatever names its fields have', () => {
  const [message] = read({
    id: 9,
    messageSeq: 120,
    clientMsgId: 'c-1',
    sender_user_id: '7',
    text: ' 请核对术语表 ',
    sendTime: '2025-05-01 09:05:00',
    reactionSummary: { like: '2', heart: null, odd: 'x' },
    replyMessageId: '5',
    forwardedFromMessageId: '3',
    attachmentId: '9007199254740993',
    attachmentByteSize: '2048',
    collaborationCard: { id: 4, type: 'poll', optionCount: 3, effectiveStatus: 'open' },
  });
  expect(message).toMatchObject({
    id: '1',
    seq: '120',
    clientMessageId: 'c-1',
    senderName: '用户 #7',
    content: '请核对术语表',
    contentType: 'text',
    mine: true,
    deliveryStatus: 'sent',
    reactionSummary: { like: 2, heart: 0 },
    replyTo: { messageId: '5', summary: '引用消息', unavailable: false },
    forwarded: true,
    attachment: { attachmentId: '9007199254740993', name: '聊天附件', byteSize: 2048 },
    collaborationCard: { collaborationType: 'poll', title: '协作事项', itemCount: 3, status: 'open' },
    businessCard: undefined,
    notificationTitle: undefined,
  });
});

test('a recalled message keeps nothing of what it said', () => {
  const said = {
    content: 'hi',
    attachmentId: 5,
    replyToMessageId: 3,
    reactionSummary: { like: 1 },
    viewerReactionCode: 'like',
    cardType: 'task',
    entityId: 9,
  };
  const [recalled, kept] = read({ ...said, deliveryStatus: 'Recalled' }, { ...said, deliveryStatus: 'sent', status: 'recalled' });
  expect(recalled).toMatchObject({
    recalled: true,
    content: '消息已撤回',
    reactionSummary: {},
    viewerReactionCode: '',
    attachment: undefined,
    replyTo: undefined,
    businessCard: undefined,
  });
  expect(kept).toMatchObject({ recalled: false, content: 'hi', attachment: { attachmentId: '5' }, businessCard: { type: 'task' } });
});

test('the sender has a name whatever the service leaves out', () => {
  const senders = read({}, { senderId: 42 }, { senderId: 43 }, { senderId: 43, senderNickname: '林沐' });
  expect(senders.map(({ senderName }) => senderName)).toEqual(['系统', '陈屿', '用户 #43', '林沐']);
});

test('messages stand by position, then by time, then by id', () => {
  const rows = [
    { messageId: 'local-1' },
    { messageId: '100' },
    { messageId: '12' },
    { messageId: 'later', createTime: '2025-05-01 09:00:00' },
    { messageId: 'ten', seq: '10', createTime: '2020-01-01 00:00:00' },
    { messageId: 'nine', seq: '9' },
    { content: 'nobody' },
  ];
  const { messages } = toMessageSyncPage({ list: rows });
  expect(messages.map(({ id }) => id)).toEqual(['nine', 'ten', '12', '100', 'local-1', 'later']);
});

test.each([
  ['a task', { cardType: 'task', actionType: 'task', entityId: '123' }, '/tasks/123'],
  ['an order', { actionType: 'order', entityId: 5, cardType: '', businessType: 'order' }, '/appointments/5'],
  ['a node', { cardType: 'node', actionType: 'node', entityId: '5', taskId: '77' }, '/tasks/77/lifecycle'],
  ['a node of no task', { cardType: 'node', actionType: 'node', entityId: '5' }, undefined],
  ['a card of another type than its action', { cardType: 'order', actionType: 'task', entityId: '123' }, undefined],
  ['an id that is none', { cardType: 'task', actionType: 'task', entityId: '0123' }, undefined],
  ['a card whose word is all we have', { cardType: 'task', actionType: 'task', entityId: '123', verified: 'true' }, undefined],
])('the way from a business card to %s', (_name, card, route) => {
  const [message] = read({ businessCard: { verified: true, ...card } });
  expect(message?.businessCard).toMatchObject({ title: '业务卡片', route });
});

test('a send is confirmed by a flat answer or by its parts', () => {
  const answers = [{ message: { id: '9', seq: '120' } }, { messageId: 8, message: 'ok' }, { event: { messageId: 7 } }, { message: 'ok' }];
  expect(answers.map(sentMessageId)).toEqual(['9', '8', '7', '']);
});

test('a notice of the system is no message of a person', () => {
  const kinds = read(
    { type: 'system', senderRole: 'system' },
    { type: 'system', senderRole: 'admin' },
    { type: 'notification', noticeTitle: '审核通过', senderRole: 'system' },
  );
  expect(kinds.map(isSystemNotice)).toEqual([true, false, false]);
  expect(kinds[2]?.notificationTitle).toBe('审核通过');
});

test('no name of a file hides its type, wherever it stands', () => {
  const name = '报价单\u202Efdp.exe';
  const row = { id: 1, contentType: 'file', content: name, attachmentId: 5, attachmentName: name, replyMessageId: 4, replyToSummary: name };
  const [message] = read(row);
  const [conversation] = toConversationList([{ id: 2, type: 'task', lastMsgContent: name }]);
  const shown = [message?.content, message?.attachment?.name, message?.replyTo?.summary, conversation?.summary];
  expect(shown).toEqual(Array(4).fill('报价单fdp.exe'));
});
