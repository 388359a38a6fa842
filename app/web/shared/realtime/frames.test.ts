import { expect, test } from 'vitest';
import { normalizeRealtimeFrame } from './frames.ts';

const serverTime = 1_767_000_000_000;
const message = {
  type: 'im.message',
  conversationId: '1961000000000000001',
  seq: 7,
  senderUserId: '8',
  clientMessageId: 'm-1',
  serverTime,
};
const call = {
  type: 'im.call_signal',
  conversationId: '5',
  callId: 'call:2026-01',
  signalType: 'offer',
  serverTime,
  action: 'fetch_vizid_pending',
  authoritative: false,
};
const turnDone = { type: 'publish.turn_done', taskId: '12', serverTime, authoritative: false };

test.each([
  ['a message', message, { type: 'im.message', conversationId: '1961000000000000001', seq: '7' }],
  [
    'a message of an organisation',
    { ...message, senderUserId: null, senderRole: 'service_org' },
    { type: 'im.message', conversationId: '1961000000000000001', seq: '7' },
  ],
  [
    'a mutation',
    { type: 'im.message_mutation', conversationId: '5', messageId: 6, mutation: 'recall', serverTime },
    { type: 'im.message_mutation', conversationId: '5', messageId: '6', mutation: 'recall' },
  ],
  [
    'a call, without its id',
    call,
    { type: 'im.call_signal', conversationId: '5', signalType: 'offer', action: 'fetch_vizid_pending', authoritative: false },
  ],
  [
    'a private run without a status',
    { type: 'im.private_run', conversationId: '5', runId: '9', status: 3, serverTime, authoritative: false },
    { type: 'im.private_run', conversationId: '5', runId: '9', status: '', authoritative: false },
  ],
  [
    'a finished turn, without what is wrong or nobody reads',
    { ...turnDone, taskId: '012', postId: '4', turnId: 'x', bizType: 'b'.repeat(30), decision: 5, nodeCount: 3 },
    { type: 'publish.turn_done', conversationId: '4', postId: '4', bizType: 'b'.repeat(24), authoritative: false },
  ],
])('%s becomes a signal', (_name, frame, signal) => {
  expect(normalizeRealtimeFrame(frame)).toEqual(signal);
});

test.each([
  ['no object', [message]],
  ['an unknown type', { ...message, type: 'im.typing' }],
  ['a type that every object has', { ...message, type: 'constructor' }],
  ['a field too many', { ...message, text: '你好' }],
  [
    'a field that every object has',
    JSON.parse('{"toString":1,"type":"publish.turn_done","taskId":"12","serverTime":1,"authoritative":false}'),
  ],
  ['an id out of range', { ...message, conversationId: '9223372036854775808' }],
  ['an id with a leading zero', { ...message, conversationId: '0123' }],
  ['a number that has lost digits', { ...message, conversationId: 2 ** 60 }],
  ['no sender', { ...message, senderUserId: undefined }],
  ['another role', { ...message, senderRole: 'admin' }],
  ['a control character', { ...message, clientMessageId: 'a\u0007b' }],
  ['an unknown call signal', { ...call, signalType: 'ring' }],
  ['a call id that is too short', { ...call, callId: 'call-1' }],
  ['a claim to be data', { ...turnDone, authoritative: true }],
  ['no word on being data', { ...turnDone, authoritative: undefined }],
  ['a publish signal of nothing', { ...turnDone, taskId: 'x' }],
  ['no time', { ...turnDone, serverTime: undefined }],
])('a frame with %s is dropped', (_name, frame) => {
  expect(normalizeRealtimeFrame(frame)).toBeUndefined();
});
