import type { CallSignal } from './callRecords.ts';

export interface CallInfo {
  readonly state: 'idle' | 'outgoing' | 'incoming' | 'connecting' | 'active' | 'ending';
  /** Empty until the service has named the call. */
  readonly callId: string;
  readonly conversationId: string;
  readonly peerUserId: string;
  readonly callType: CallType;
  readonly role: 'caller' | 'callee';
  readonly audioMuted: boolean;
  readonly videoMuted: boolean;
  /** When the media first connected, in milliseconds; 0 before. */
  readonly startedAt: number;
  /** Nothing arrives from the other side for the moment. */
  readonly isStalled: boolean;
  /** Why the last call ended, unless it ended as it should. */
  readonly error: string;
}

export type CallType = 'video' | 'audio';

export const idleCall: CallInfo = {
  state: 'idle',
  callId: '',
  conversationId: '',
  peerUserId: '',
  callType: 'video',
  role: 'caller',
  audioMuted: false,
  videoMuted: false,
  startedAt: 0,
  isStalled: false,
  error: '',
};

const isWith = (own: CallInfo, conversationId: string, peerUserId: string): boolean =>
  own.conversationId === conversationId && own.peerUserId === peerUserId;

/** Whether this window calls, and the service has not yet named the call. */
export const awaitsId = ({ state, callId }: CallInfo): boolean => state === 'outgoing' && !callId;

/** Whether somebody calls whom this window is just calling. */
export const crossesCall = (own: CallInfo, { type, conversationId, senderId }: CallSignal): boolean =>
  type === 'offer' && own.state === 'outgoing' && isWith(own, conversationId, senderId);

/** Whether somebody calls again whose last call still rings or has stalled here: its end got lost. */
export const renewsCall = (own: CallInfo, { conversationId, senderId }: CallSignal): boolean =>
  (own.state === 'incoming' || own.isStalled) && isWith(own, conversationId, senderId);

/** Whether the call that rings here is the one that its user is about to make. */
export const isCalledBy = (own: CallInfo, conversationId: string, peerUserId: string, callType: CallType): boolean =>
  own.state === 'incoming' && own.callType === callType && isWith(own, conversationId, peerUserId);

export const callFailedText = '通话失败';

const statusLabels = new Map([
  ['ringing', '响铃中'],
  ['accepted', '已接通'],
  ['ended', '已结束'],
  ['rejected', '已拒接'],
  ['missed', '未接听'],
  ['busy', '对方忙线'],
  ['failed', '呼叫失败'],
  ['canceled', '已取消'],
  ['cancelled', '已取消'],
]);

export const callStatusLabel = (status: string): string => statusLabels.get(status.toLowerCase()) ?? (status || '未知');

/** Minutes and seconds; empty for no time at all. */
export function callDurationText(seconds: number | undefined): string {
  if (seconds === undefined || !Number.isFinite(seconds) || seconds <= 0) return '';
  const whole = Math.floor(seconds);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

export const clampNumber = (value: unknown, max: number): number => Math.max(0, Math.min(max, Number(value) || 0));

const foreignRelays = ['google', 'cloudflare', 'mozilla', 'twilio', 'xirsys', 'stunprotocol'];
const relayAddress = /^turns:(?:\[[0-9a-f:]+\]|[a-z0-9.-]+):(\d{1,5})\?transport=tcp$/;

/** The address of a relay that calls may go through, in the form in which it is used. Only encrypted relays of the service's own. */
export function admittedRelay(value: unknown): string | undefined {
  const address = typeof value === 'string' ? value.trim().toLowerCase() : '';
  const port = Number(relayAddress.exec(address)?.[1]);
  const isOwn = !address.includes('..') && !foreignRelays.some((word) => address.includes(word));
  return isOwn && port >= 1 && port <= 65_535 ? address : undefined;
}

export const isRelayCredential = (credential: unknown): credential is string =>
  typeof credential === 'string' && /^[A-Za-z0-9+/]{27}=$/.test(credential);

/** Its three parts are the expiry of the configuration and two numbers of the service's. */
export function isRelayUserName(userName: unknown, expiresAt: number): userName is string {
  if (typeof userName !== 'string' || !/^\d+:\d+:\d+$/.test(userName)) return false;
  const parts = userName.split(':').map(Number);
  return parts.every(Number.isSafeInteger) && parts[0] === expiresAt && parts[2] !== 0;
}
