/*
 * Drives a media session against a fake service, fake peers and a fake clock. `openSession()`
 * wires these together and lets a test replace the answer to a kind of request; the test then
 * calls `start()`, moves the clock or turns the peers, and looks at the requests and callbacks.
 * Many of the numbers depend on the session's own intervals, so a change of those intervals must
 * be followed here.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { fakeMedia } from './fakeMedia.ts';
import { createSrsMediaSession } from './srsMediaSession.ts';

const lease = {
  provider: 'srs',
  callId: 'c1',
  whipUrl: 'https://media.test/rtc/v1/whip/a',
  whepUrl: 'https://media.test/rtc/v1/whep/a',
  refreshAfterSeconds: 60,
};

// Date is faked along with the timers, so the session's time limits follow the advanced clock
// exactly.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * `count` starts at 1 and counts the requests of that kind, which lets an answer change from one
 * try to the next.
 */
type Answers = Partial<Record<'session' | 'whip' | 'whep' | 'qos', (count: number) => Response>>;

async function openSession(answers: Answers = {}) {
  const media = fakeMedia();
  const counts = new Map<string, number>();
  const requests = serve(({ path }) => {
    // A path that names no kind, such as that of a DELETE, is counted as 'qos'.
    const kind = (['session', 'whip', 'whep', 'qos'] as const).find((name) => path.includes(name)) ?? 'qos';
    counts.set(kind, (counts.get(kind) ?? 0) + 1);
    return answers[kind]?.(counts.get(kind) ?? 0) ?? json(kind === 'session' ? { code: 0, data: lease } : 'answer');
  });
  const report = { onRemoteStream: vi.fn(), onConnected: vi.fn(), onStalled: vi.fn(), onFailure: vi.fn() };
  const localStream = (await media.getUserMedia({ video: true })) as unknown as MediaStream;
  const session = createSrsMediaSession({ callId: 'c1', localStream, ...report });
  return { session, media, requests, counts, ...report };
}

test.each([
  ['another provider', { provider: 'other' }, '媒体会话回执不匹配'],
  ['another call', { callId: 'c2' }, '媒体会话回执不匹配'],
  ['no lease', { refreshAfterSeconds: undefined }, '媒体租约有效期无效'],
  ['too long a lease', { refreshAfterSeconds: 301 }, '媒体租约有效期无效'],
  ['no address', { whipUrl: 'media.test' }, '媒体地址无效'],
  ['an address with a password', { whipUrl: 'https://a:b@media.test/' }, '媒体地址无效'],
  ['another protocol', { whipUrl: 'file:///etc/passwd' }, '媒体地址无效'],
  ['an open line', { whipUrl: 'http://media.test/' }, '媒体网关必须使用 HTTPS'],
])('a session with %s is refused', async (_name, change, text) => {
  const { session, requests } = await openSession({ session: () => json({ code: 0, data: { ...lease, ...change } }) });
  await expect(session.start()).rejects.toThrow(text);
  // A single request shows that the fault was found before anything went to the gateway.
  expect(requests).toHaveLength(1);
  // With a valid lease the wait for renewal has already begun, even where the address is bad.
  // Closing ends it.
  session.close();
});

test('the other side is played as soon as it sends, within half a minute', async () => {
  const { session, counts, media } = await openSession({ whep: (count) => json('answer', count < 4 ? 404 : 201) });
  const starting = session.start();
  // Tries come at 0, 750, 1,500 and 2,250 ms, and the fourth succeeds.
  await vi.advanceTimersByTimeAsync(3 * 750);
  await starting;
  // Five peers were made, but those of the three failed tries are closed, which leaves the sender
  // and one player.
  expect([counts.get('whip'), counts.get('whep'), media.peers.filter(({ connectionState }) => connectionState === 'new').length]).toEqual([
    1, 4, 2,
  ]);
  session.close();

  const silent = await openSession({ whep: () => json('', 404) });
  // Attached before the clock moves, so that the rejection does not go unhandled.
  const waiting = expect(silent.session.start()).rejects.toThrow('媒体网关协商失败 (404)');
  // Retrying stops with the first failure at or after 30,000 ms.
  await vi.advanceTimersByTimeAsync(31_000);
  await waiting;
  expect(silent.onFailure).not.toHaveBeenCalled();
  silent.session.close();
});

test('nothing is tried after the end', async () => {
  const { session, counts } = await openSession({ whep: () => json('', 404) });
  const starting = expect(session.start()).rejects.toThrow('通话已结束');
  // The first try has failed and the session is in its 750 ms pause when the call ends.
  await vi.advanceTimersByTimeAsync(100);
  session.close();
  await starting;
  expect([counts.get('whep'), vi.getTimerCount()]).toEqual([1, 0]);
});

test('the call runs when both ways are open, and tells when one of them falters', async () => {
  const { session, media, onConnected, onStalled, onFailure } = await openSession();
  await session.start();
  // `start()` opens the sending way first, so the peers come in this order.
  const [sender, player] = media.peers;
  sender?.turn('connected');
  expect(onConnected).not.toHaveBeenCalled();
  player?.turn('connected');
  expect(onConnected).toHaveBeenCalledOnce();
  player?.turn('disconnected');
  expect(onStalled).toHaveBeenCalledOnce();
  player?.turn('failed');
  expect(onFailure).toHaveBeenCalledWith('媒体网关连接失败');
  session.close();
});

test('a call from which nothing arrives falters, and ends after half a minute', async () => {
  const { session, media, onConnected, onStalled, onFailure } = await openSession();
  await session.start();
  const player = media.peers[1];
  let packets = 0;
  // Each second the packet counter grows by one or stays as it is, and the stats show it before
  // the clock moves on.
  const wait = async (seconds: number, arriving: boolean) => {
    for (let second = 0; second < seconds; second += 1) {
      packets += Number(arriving);
      const counters = { bytesReceived: packets, packetsReceived: packets, packetsLost: 0, timestamp: Date.now() };
      player?.stats.set('in', { id: 'in', type: 'inbound-rtp', kind: 'audio', ...counters });
      await vi.advanceTimersByTimeAsync(1_000);
    }
  };
  for (const peer of media.peers) peer.turn('connected');
  await wait(60, true);
  expect(onStalled).not.toHaveBeenCalled();
  // The session looks every 5 seconds, so this makes five silent looks, one short of the six that
  // end the call.
  await wait(25, false);
  expect(onStalled).toHaveBeenCalled();
  onConnected.mockClear();
  await wait(5, true);
  expect(onConnected).toHaveBeenCalled();

  // The own connection is away, and nobody knows what the other side does.
  player?.turn('disconnected');
  // Looks are skipped while the peer is not connected, so even 60 seconds add nothing to the
  // silence.
  await wait(60, false);
  expect(onFailure).not.toHaveBeenCalled();
  player?.turn('connected');
  // Long enough for six silent looks, which take 30 seconds.
  await wait(35, false);
  expect(onFailure.mock.calls).toEqual([['媒体网关连接失败']]);
  session.close();
});

test.each([
  ['a service that is away for a moment ends no call', [2, 3], 4, []],
  ['a lease that is not renewed in time ends it', [2, 3, 4], 4, [['媒体授权续期失败']]],
])('%s', async (_name, lost, asked, failures) => {
  const { session, counts, onFailure } = await openSession({
    session: (count) => json({ code: lost.includes(count) ? 500 : 0, data: { ...lease, refreshAfterSeconds: 10 } }),
  });
  await session.start();
  // With a lease of 10 seconds, renewal is tried at 10, 15 and 20 seconds, as requests 2, 3 and 4.
  // The limit is reached at 20 seconds, so a failure of request 4 is final.
  await vi.advanceTimersByTimeAsync(20_000);
  expect([counts.get('session'), onFailure.mock.calls]).toEqual([asked, failures]);
  session.close();
});

test('the end gives back what the gateway keeps for the call, and nothing else', async () => {
  const at = (location: string) => () => new Response('answer', { status: 201, headers: { Location: location } });
  // The relative location resolves against the gateway and is kept; the other has a different
  // origin and is dropped.
  const own = await openSession({ whip: at('/rtc/v1/connection/7'), whep: at('https://elsewhere.test/rtc/v1/connection/8') });
  await own.session.start();
  own.session.close();
  expect(own.requests.filter(({ method }) => method === 'DELETE')).toMatchObject([
    { origin: 'https://media.test', path: '/rtc/v1/connection/7' },
  ]);

  // The origin is right here, but the path lies outside /rtc/v1/.
  const others = await openSession({ whip: at('/admin/users/7') });
  await others.session.start();
  others.session.close();
  expect(others.requests.filter(({ method }) => method === 'DELETE')).toEqual([]);
});

test('the service learns how well the other side arrives', async () => {
  const { session, media, requests, counts } = await openSession();
  await session.start();
  const player = media.peers[1];
  for (const peer of media.peers) peer.turn('connected');
  const look = async (seconds: number, at: number) => {
    const counters = { bytesReceived: at * 1_000, packetsReceived: at, packetsLost: 0, timestamp: at * 1_000 };
    player?.stats.set('in', { id: 'in', type: 'inbound-rtp', kind: 'audio', ...counters });
    await vi.advanceTimersByTimeAsync(seconds * 1_000);
  };
  // The first sample, after one second, has no earlier one to be compared with, so no report goes
  // out.
  await look(1, 1);
  expect(counts.get('qos')).toBeUndefined();
  // By the timestamps in the stats, 10,000 more bytes arrive in 10,000 ms: 80,000 bits in 10
  // seconds, or 8 kbit/s.
  await look(10, 11);
  // Establishment takes 0 ms because the fake clock stands still between creating the session and
  // connecting the peers.
  expect(JSON.parse(requests.at(-1)?.body ?? '')).toEqual({
    ...{ callId: 'c1', inboundBitrateKbps: 8, packetLossPct: 0, connectionEstablishmentMs: 0, iceState: 'connected' },
    sampleKey: expect.any(String),
  });
  session.close();
  // No timer is left, so the waits for renewal, quality and arrival have all ended with the
  // session.
  expect(vi.getTimerCount()).toBe(0);
});
