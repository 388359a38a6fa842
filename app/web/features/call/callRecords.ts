import { pickNumber, pickText, type Row, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';

/** What the other side of a call, or the service, has to say about it. */
export type CallSignal = Readonly<ReturnType<typeof readSignal>>;

/** A call of the past. */
export type CallHistoryEntry = Readonly<ReturnType<typeof readHistoryEntry>>;

export const toCallSignals = (answer: unknown): readonly CallSignal[] =>
  readList(recordOrEmpty(answer).signals ?? answer, 'items', 'data')
    .map((row) => readSignal(recordOrEmpty(row)))
    .filter(({ signalId, type }) => signalId && type);

export const toCallHistory = (answer: unknown): readonly CallHistoryEntry[] =>
  readList(answer, 'signals', 'items', 'data')
    .map((row) => readHistoryEntry(recordOrEmpty(row)))
    .filter(({ callId }) => callId);

const readSignal = (row: Row) => ({
  ...readCall(row),
  signalId: pickText(row, 'signalId', 'signal_id', 'id'),
  senderId: pickText(row, 'senderId', 'sender_id'),
  type: pickText(row, 'type'),
  callType: pickText(row, 'callType', 'call_type') || 'video',
  mediaTransport: pickText(row, 'mediaTransport') || 'p2p',
  sdp: withLastLineBreak(pickText(row, 'sdp')),
  candidate: pickText(row, 'candidate'),
  sdpMLineIndex: pickNumber(row, 'sdpMLineIndex', 'sdp_m_line_index'),
  serverTime: pickNumber(row, 'serverTime', 'server_time') ?? 0,
});

const readHistoryEntry = (row: Row) => ({
  ...readCall(row),
  id: pickText(row, 'id'),
  callType: pickText(row, 'callType', 'call_type', 'type') || 'video',
  status: pickText(row, 'status'),
  direction: pickText(row, 'direction'),
  createdAt: pickText(row, 'createdAt', 'created_at', 'startTime'),
  failureReason: pickText(row, 'failureReason', 'failure_reason'),
  durationSeconds: pickNumber(row, 'duration'),
});

/** Browsers refuse a description whose last line has no end. */
const withLastLineBreak = (sdp: string) => sdp && `${sdp}\r\n`;

const readCall = (row: Row) => ({
  callId: pickText(row, 'callId', 'call_id'),
  conversationId: pickText(row, 'convId', 'conv_id', 'conversationId'),
});
