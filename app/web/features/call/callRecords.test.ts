import { expect, test } from 'vitest';
import { toCallHistory, toCallSignals } from './callRecords.ts';

test('signals are read under all their names, and dropped without an id or a type', () => {
  const rows = [
    { signal_id: 1, call_id: ' c1 ', conv_id: '5', sender_id: 8, type: 'offer', sdp: 'v=0', sdp_m_line_index: '1', server_time: 3 },
    { signalId: '2', type: ' ' },
    { type: 'offer' },
  ];
  const read = toCallSignals({ signals: rows });
  expect(read).toEqual([
    {
      ...{ signalId: '1', callId: 'c1', conversationId: '5', senderId: '8', type: 'offer', callType: 'video', mediaTransport: 'p2p' },
      // Without the end of its last line no browser takes a description.
      ...{ sdp: 'v=0\r\n', candidate: '', sdpMLineIndex: 1, serverTime: 3 },
    },
  ]);
  expect([toCallSignals({ list: rows }), toCallSignals(rows), toCallSignals(undefined)]).toEqual([read, read, []]);
});

test('a past call needs the id of a call', () => {
  const [call, ...others] = toCallHistory({
    list: [{ id: '1', callId: 'c1', type: 'audio', startTime: '2025-09-18 10:00', duration: null }, { id: '2' }],
  });
  expect([call, others]).toMatchObject([
    { callId: 'c1', callType: 'audio', createdAt: '2025-09-18 10:00', durationSeconds: undefined },
    [],
  ]);
});
