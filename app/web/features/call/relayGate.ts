/*
 * Decides whether a call may use the relays in the service's configuration, and words the refusal
 * if not. Both exports walk the same ordered list of refusals; admission then also checks lifetime
 * and servers, whose faults share the general text at the end of `callRefusalText`. Times are in
 * seconds, by the service's clock unless the caller of `iceServersFromConfig` gives one.
 */
import { type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { serviceNow } from '#web/shared/api/serviceClock.ts';
import { admittedRelay, isRelayCredential, isRelayUserName } from './callRules.ts';

/**
 * The relays that a call may go through: encrypted ones of the service's own, with a fresh credential, and nothing recorded.
 * One fault in the configuration refuses all of them.
 */
export function iceServersFromConfig(config: Row, now = nowInSeconds()): readonly RTCIceServer[] {
  const { oneToOneCallEnabled, expiresAt, ttlSeconds, iceServers } = config;
  if (refusals.some(({ applies }) => applies(config, now)) || oneToOneCallEnabled !== true) return [];
  // Both are safe integers by now, since the refusals have turned away strings and missing values.
  const [expiry, lifetime] = [Number(expiresAt), Number(ttlSeconds)];
  // With a lifetime of 600, an expiry 605 seconds ahead passes and one 606 seconds ahead does not.
  if (lifetime < 60 || lifetime > 3_600 || expiry - now > lifetime + 5 || !Array.isArray(iceServers)) return [];

  const servers = iceServers.map((entry) => admittedServer(recordOrEmpty(entry), expiry));
  return servers.every((server) => server !== undefined) ? servers : [];
}

/**
 * For a configuration that was refused: an admitted one would get the general text as well.
 */
export const callRefusalText = (config: Row): string =>
  refusals.find(({ applies }) => applies(config, nowInSeconds()))?.text ??
  'TURN 凭证或地址未通过合规校验（地址必须是 turns: + transport=tcp 且属于登记的境内主机），拒绝建立通话。';

interface Refusal {
  readonly applies: (config: Row, now: number) => boolean;
  readonly text: string;
}

/** The first one that applies is told. */
const refusals: readonly Refusal[] = [
  {
    // Must stand before the plain `enabled` check, which applies here too and would hide this
    // reason.
    applies: ({ enabled, reason }) => enabled !== true && reason === 'domestic_turn_not_configured',
    text: '服务端尚未配置境内 TURN（vizid.rtc.enabled 为 false 或缺 ICE 配置），当前不能建立通话。',
  },
  { applies: ({ enabled }) => enabled !== true, text: '服务端未开启音视频通话能力，当前不能建立通话。' },
  { applies: ({ region }) => region !== 'CN', text: 'TURN 区域标识不是 CN，拒绝建立通话。' },
  { applies: ({ recordingEnabled }) => recordingEnabled !== false, text: '服务端开启了通话录制，客户端按合规要求拒绝建立通话。' },
  { applies: ({ groupCallEnabled }) => groupCallEnabled !== false, text: '服务端开启了群通话，一对一通话链路按约定不可用。' },
  {
    // Must come before the check of the remaining time: a missing expiry gives NaN there, and NaN
    // < 30 is false.
    applies: ({ expiresAt, ttlSeconds }) => ![expiresAt, ttlSeconds].every(Number.isSafeInteger),
    text: 'TURN 凭证缺少有效期字段，拒绝建立通话。',
  },
  { applies: ({ expiresAt }, now) => Number(expiresAt) - now < 30, text: 'TURN 凭证剩余有效期不足 30 秒，请重试。' },
];

function admittedServer({ urls, username, credential }: Row, expiresAt: number): RTCIceServer | undefined {
  // `urls` may be one string or a list. An empty list needs the length test below, because
  // `every()` holds for it.
  const addresses = [urls].flat().map(admittedRelay);
  const isAdmitted = addresses.length > 0 && addresses.every((address) => address !== undefined);
  return isAdmitted && isRelayUserName(username, expiresAt) && isRelayCredential(credential)
    ? { urls: addresses, username, credential }
    : undefined;
}

const nowInSeconds = () => Math.floor(serviceNow() / 1_000);
