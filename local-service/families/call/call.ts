import { randomUUID } from 'node:crypto';
import { timeText } from '#local-service/core/clock.ts';
import type { Core, Endpoints } from '#local-service/core/family.ts';
import { foundIn, refuse } from '#local-service/core/refusal.ts';
import { perUser } from '#local-service/core/users.ts';
import { im } from '#local-service/families/im/im.ts';
import { peerOf } from '#local-service/families/im/records.ts';

interface PhoneCall {
  readonly callId: string;
  readonly conversationId: bigint;
  readonly callerId: bigint;
  readonly calleeId: bigint;
  readonly callType: string;
  readonly createdAt: number;
  acceptedAt?: number;
  endedAt?: number;
  status: string;
  failureReason?: string;
}

/** What one window tells the other; the service passes most of it on as it is. */
interface Signal {
  readonly type: string;
  readonly callType?: string;
  readonly failureReason?: string;
}

/** What a signal makes of a call that still rings, and of one that runs. */
const outcomes: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  accept: { ringing: 'accepted' },
  answer: { ringing: 'accepted' },
  reject: { ringing: 'rejected' },
  busy: { ringing: 'busy' },
  timeout: { ringing: 'missed' },
  hangup: { ringing: 'canceled', accepted: 'ended' },
  failed: { ringing: 'failed', accepted: 'failed' },
  'ice-candidate': {},
  'media-state': {},
};

/** Calls between two friends, and what their windows tell each other about them. */
export function call({ clock, newId, publish, family }: Core) {
  const { viewOf, people } = family(im).chat;
  const calls: PhoneCall[] = [];
  const signalsFor = perUser(() => new Map<bigint, object>());
  const reports: unknown[] = [];
  let ringingTime = 45_000;
  let iceConfig: object = { enabled: false, reason: 'domestic_turn_not_configured' };

  const isHeard = ({ callerId, calleeId }: PhoneCall) => !people.blocksOf(calleeId).has(callerId);

  function tell(phoneCall: PhoneCall, targetUserId: bigint, signal: Signal) {
    const { callId, conversationId, callerId, calleeId, callType } = phoneCall;
    if (targetUserId === calleeId && !isHeard(phoneCall)) return;
    const signalId = newId();
    const senderId = targetUserId === callerId ? calleeId : callerId;
    signalsFor(targetUserId).set(signalId, {
      ...signal,
      ...{ signalId, callId, conversationId, senderId, targetUserId, callType, serverTime: clock.now() },
    });
    const frame = { type: 'im.call_signal', conversationId, callId, signalType: signal.type };
    publish(targetUserId, { ...frame, action: 'fetch_vizid_pending', authoritative: false });
  }

  function ring(callerId: bigint, conversationId: bigint, signal: Signal, callId: string = randomUUID()) {
    const { conversation } = viewOf(callerId, conversationId);
    const calleeId = peerOf(conversation, callerId);
    if (conversation.bridgeType !== 'friend' || !calleeId) return refuse(400, '当前会话不是可呼叫的一对一会话');
    if (!/^[\w.:-]{8,64}$/.test(callId) || calls.some((known) => known.callId === callId)) refuse(400, '通话编号无效');

    const { callType = 'video' } = signal;
    const phoneCall: PhoneCall = { callId, conversationId, callerId, calleeId, callType, createdAt: clock.now(), status: 'ringing' };
    calls.unshift(phoneCall);
    tell(phoneCall, calleeId, signal);
    clock.after(ringingTime, () => {
      if (phoneCall.status !== 'ringing') return;
      for (const userId of [callerId, calleeId]) tell(phoneCall, userId, { type: 'timeout' });
      moveOn(phoneCall, { type: 'timeout' });
    });
    return phoneCall;
  }

  function moveOn(phoneCall: PhoneCall, { type, failureReason }: Signal) {
    const status = outcomes[type]?.[phoneCall.status];
    if (!status) return;
    Object.assign(phoneCall, { status, failureReason }, status === 'accepted' ? { acceptedAt: clock.now() } : { endedAt: clock.now() });
  }

  const callOf = (userId: bigint, callId: string) =>
    foundIn(calls, (known) => known.callId === callId && [known.callerId, known.calleeId].includes(userId), '通话不存在');

  /** What is sent when a call is over reaches nobody. */
  function signal(userId: bigint, callId: string, sent: Signal) {
    const phoneCall = callOf(userId, callId);
    if (!(sent.type in outcomes)) refuse(400, '通话信令无效');
    if (outcomes[sent.type]?.ringing === 'accepted' && userId !== phoneCall.calleeId) refuse(403, '只有被叫方可以接听');
    if (phoneCall.endedAt === undefined) tell(phoneCall, userId === phoneCall.callerId ? phoneCall.calleeId : phoneCall.callerId, sent);
    moveOn(phoneCall, sent);
    return phoneCall;
  }

  const endpoints: Endpoints = {
    'POST im/call/signal': ({ user, body }) => {
      const sent = { ...body.values, type: body.text('type') };
      const callId = body.text('callId', undefined);
      const phoneCall =
        sent.type === 'offer' ? ring(user.id, body.id('conversationId'), sent, callId) : signal(user.id, callId ?? '', sent);
      return { callId: phoneCall.callId, status: phoneCall.status };
    },
    'GET im/call/signal/pending': ({ user }) => ({ signals: [...signalsFor(user.id).values()] }),
    'POST im/call/signal/:signalId/ack': ({ user, path }) => void signalsFor(user.id).delete(path.id('signalId')),

    /** There is no relay beside this service; calls go over the media gateway. */
    'GET im/call/ice-config': () => iceConfig,

    'GET im/call/history': ({ user, query }) => {
      const own = calls.filter((known) => known.callerId === user.id || (known.calleeId === user.id && isHeard(known)));
      return { list: own.slice(0, query.number('limit', 50)).map((known) => historyRow(known, user.id)) };
    },
    'POST im/call/qos': ({ body }) => void reports.push(body.values),
  };

  return {
    endpoints,
    callOf,
    state: { reports },
    control: {
      ring,
      signal,
      /** How long calls ring before they count as missed. */
      setRingingTime(ms: number) {
        ringingTime = ms;
      },
      setIceConfig(config: object) {
        iceConfig = config;
      },
    },
  };
}

const historyRow = ({ acceptedAt, endedAt, createdAt, callerId, calleeId, ...phoneCall }: PhoneCall, viewerId: bigint) => ({
  ...phoneCall,
  id: phoneCall.callId,
  callerUserId: callerId,
  calleeUserId: calleeId,
  direction: callerId === viewerId ? 'outgoing' : 'incoming',
  createdAt: timeText(createdAt),
  acceptedAt: acceptedAt && timeText(acceptedAt),
  endedAt: endedAt && timeText(endedAt),
  duration: acceptedAt && endedAt && Math.round((endedAt - acceptedAt) / 1000),
});
