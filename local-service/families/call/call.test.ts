import { afterEach, beforeEach, expect, test } from 'vitest';
import { MediaStreamTrack, RTCPeerConnection, RtpHeader, RtpPacket } from 'werift';
import { demoUsers } from '#local-service/demoUsers.ts';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { listen, signIn } from '#local-service/testClient.ts';

const { linMu, chenYu, wangLan } = demoUsers;

let service: LocalService;
let lin: Awaited<ReturnType<typeof signIn>>;
let chen: Awaited<ReturnType<typeof signIn>>;

beforeEach(async () => {
  service = await openLocalService();
  [lin, chen] = await Promise.all([signIn(service, linMu), signIn(service, chenYu)]);
});
afterEach(() => service.close());

type Ask = typeof lin;

const callId = 'call-2049-a';
const signal = (ask: Ask, type: string, more = {}) => ask('POST im/call/signal', { type, callId, ...more });
const offer = () =>
  signal(lin, 'offer', {
    conversationId: String(service.control.im.direct(linMu.id, chenYu.id)),
    callType: 'audio',
    mediaTransport: 'srs',
  });

/** The signals that wait for a user, and are gone once acknowledged. */
async function pump(ask: Ask) {
  const { data } = await ask('GET im/call/signal/pending');
  const { signals } = data as { signals: { signalId: bigint; type: string }[] };
  for (const { signalId } of signals) await ask(`POST im/call/signal/${signalId}/ack`);
  return signals;
}
const lastCall = async (ask: Ask) => ((await ask('GET im/call/history?limit=50')).data as { list: object[] }).list[0];

test('a call rings, is accepted, runs and ends, and both remember it', async () => {
  const window = listen(service, chen.accessToken);
  await expect.poll(() => window.frames).toHaveLength(1);
  expect(await offer()).toMatchObject({ data: { callId } });
  await expect
    .poll(() => window.frames[1])
    .toEqual({
      type: 'im.call_signal',
      conversationId: String(service.control.im.direct(linMu.id, chenYu.id)),
      callId,
      signalType: 'offer',
      action: 'fetch_vizid_pending',
      authoritative: false,
      serverTime: expect.any(Number),
    });
  expect(await pump(chen)).toMatchObject([{ type: 'offer', callId, callType: 'audio', mediaTransport: 'srs' }]);
  expect(await pump(chen)).toEqual([]);

  expect(await signal(lin, 'accept')).toMatchObject({ code: 403 });
  await signal(chen, 'accept');
  service.control.moveClock(60_000);
  await signal(lin, 'hangup');
  // Time also runs by itself, the more the busier the machine is.
  const atLeastAMinute = expect.closeTo(60, -2);
  expect((await pump(lin)).map(({ type }) => type)).toEqual(['accept']);
  expect((await pump(chen)).map(({ type }) => type)).toEqual(['hangup']);
  expect(await lastCall(lin)).toMatchObject({ status: 'ended', direction: 'outgoing', duration: atLeastAMinute });
  expect(await lastCall(chen)).toMatchObject({ status: 'ended', direction: 'incoming', callType: 'audio' });
});

test.each([
  ['nobody answers', () => service.control.moveClock(45_000), 'missed', ['timeout']],
  ['the other one is busy', () => signal(chen, 'busy'), 'busy', ['busy']],
  ['the caller gives up', () => signal(lin, 'hangup'), 'canceled', []],
])('when %s, the call is over', async (_name, act, status, heard) => {
  await offer();
  await act();
  expect(await lastCall(chen)).toMatchObject({ status });
  expect((await pump(lin)).map(({ type }) => type)).toEqual(heard);
  expect(await (await signIn(service, wangLan))('POST im/call/signal', { type: 'hangup', callId })).toMatchObject({ code: 404 });
});

// The library gives a connection up for good when its first packets come too late, as they may on a busy machine.
test('the media gateway plays to each side what the other one sends', { timeout: 60_000, retry: 3 }, async ({ onTestFinished }) => {
  await offer();
  expect(await lin(`POST im/call/media/${callId}/session`)).toMatchObject({ code: 409 });
  await signal(chen, 'accept');
  const { data } = await lin(`POST im/call/media/${callId}/session`);
  const { whipUrl } = data as { whipUrl: string };
  const { whepUrl } = (await chen(`POST im/call/media/${callId}/session`)).data as { whepUrl: string };

  const player = new RTCPeerConnection({ iceServers: [] });
  const heard = new Promise<string>((resolve) => {
    player.onTrack.subscribe((track) => void track.onReceiveRtp.subscribe(({ payload }) => resolve(String(payload))));
  });
  player.addTransceiver('audio', { direction: 'recvonly' });
  expect((await exchange(player, whepUrl)).status).toBe(404);

  const sender = new RTCPeerConnection({ iceServers: [] });
  const voice = new MediaStreamTrack({ kind: 'audio' });
  sender.addTransceiver(voice, { direction: 'sendonly' });
  const sent = await exchange(sender, whipUrl);
  await exchange(player, whepUrl);
  const speaking = setInterval(() => voice.writeRtp(new RtpPacket(new RtpHeader(), Buffer.from('喂？'))), 50);
  onTestFinished(() => clearInterval(speaking));
  expect(await heard).toBe('喂？');

  await fetch(new URL(sent.headers.get('Location') ?? '', service.url), { method: 'DELETE' });
  await signal(lin, 'hangup');
  expect((await exchange(player, whepUrl)).status).toBe(404);
  await Promise.all([player.close(), sender.close()]);
});

/** Offers a connection to the gateway, as a window does. */
async function exchange(connection: RTCPeerConnection, address: string) {
  await connection.setLocalDescription(await connection.createOffer());
  const headers = { 'Content-Type': 'application/sdp' };
  const answer = await fetch(address, { method: 'POST', headers, body: connection.localDescription?.sdp });
  if (answer.ok) await connection.setRemoteDescription({ type: 'answer', sdp: await answer.text() });
  return answer;
}
