/*
 * Checks which relay configurations are admitted and which text explains a refusal. The table
 * cases override fields of a valid configuration and pass in a fixed time; the last test lets the
 * gate read the service clock instead.
 */
import { expect, test, vi } from 'vitest';
import { hearServiceTime } from '#web/shared/api/serviceClock.ts';
import { callRefusalText, iceServersFromConfig } from './relayGate.ts';

const now = Math.floor(Date.now() / 1_000);
/**
 * The capitals and the leading space are there to be normalised: the admitted address comes out
 * trimmed and in lower case. The user name begins with the same expiry as the configuration.
 */
const server = { urls: ' TURNS:Relay.Telvaro.CN:5349?transport=tcp', username: `${now + 600}:0:7`, credential: `${'a'.repeat(27)}=` };
const config = {
  ...{ enabled: true, oneToOneCallEnabled: true, groupCallEnabled: false, recordingEnabled: false, region: 'CN' },
  ...{ expiresAt: now + 600, ttlSeconds: 600, iceServers: [server] },
};
/**
 * Moves the expiry in the configuration and in the user name together, so that a refusal comes
 * from the times and not from a mismatch between the two.
 */
const expiringIn = (seconds: number, ttlSeconds = 600) => ({
  ...{ expiresAt: now + seconds, ttlSeconds },
  iceServers: [{ ...server, username: `${now + seconds}:0:7` }],
});

test.each([
  ['a sound configuration', {}],
  ['half a minute left', expiringIn(30)],
  ['the longest lifetime', expiringIn(3_605, 3_600)],
])('%s is admitted', (_name, change) => {
  // 3,605 seconds left with a lifetime of 3,600 just passes, as the gate grants 5 seconds beyond
  // the lifetime.
  expect(iceServersFromConfig({ ...config, ...change }, now)).toMatchObject([{ urls: ['turns:relay.telvaro.cn:5349?transport=tcp'] }]);
});

test.each([
  ['relays that are not set up', { enabled: false, reason: 'domestic_turn_not_configured' }, '尚未配置境内 TURN'],
  ['calls that are not allowed', { enabled: 1 }, '未开启音视频通话能力'],
  ['a foreign region', { region: 'US' }, '区域标识不是 CN'],
  ['recording', { recordingEnabled: undefined }, '开启了通话录制'],
  ['group calls', { groupCallEnabled: true }, '开启了群通话'],
  ['no expiry', { expiresAt: String(now) }, '缺少有效期字段'],
  ['an old credential', expiringIn(20), '不足 30 秒'],
  ['no calls between two', { oneToOneCallEnabled: false }, '未通过合规校验'],
  ['too short a lifetime', expiringIn(50, 59), '未通过合规校验'],
  ['too long a lifetime', expiringIn(600, 3_601), '未通过合规校验'],
  ['an expiry beyond the lifetime', expiringIn(606), '未通过合规校验'],
  ['no server', { iceServers: [] }, '未通过合规校验'],
  ['a server without an address', { iceServers: [{ ...server, urls: [] }] }, '未通过合规校验'],
  ['one foreign address', { iceServers: [server, { ...server, urls: [server.urls, 'turn:relay.test:3478'] }] }, '未通过合规校验'],
  ['the credential of another time', { iceServers: [{ ...server, username: `${now}:0:7` }] }, '未通过合规校验'],
])('%s refuses the call', (_name, change, text) => {
  const refused = { ...config, ...change };
  // `callRefusalText` takes no time and reads the service clock itself, so the two results agree
  // only while that clock is close to `now`.
  expect([iceServersFromConfig(refused, now), callRefusalText(refused)]).toEqual([[], expect.stringContaining(text)]);
});

test('a computer whose clock is wrong can be called', () => {
  // Eight hours ahead: by this clock the credential with 600 seconds left would have expired
  // 28,200 seconds ago.
  const wrong = (now + 8 * 3_600) * 1_000;
  vi.spyOn(Date, 'now').mockReturnValue(wrong);
  hearServiceTime(new Response('', { headers: { Date: new Date(now * 1_000).toUTCString() } }));
  expect(iceServersFromConfig(config)).toHaveLength(1);
  hearServiceTime(new Response('', { headers: { Date: new Date(wrong).toUTCString() } }));
});
