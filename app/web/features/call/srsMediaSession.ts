import { pickText, type Row } from '#web/shared/api/answerReaders.ts';
import { pause } from '#web/shared/async/pause.ts';
import { assertNotAborted, withTimeout } from '#web/shared/async/withTimeout.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';
import { callApi } from './callApi.ts';
import { countArrived, createCallQualitySampler } from './callQuality.ts';

interface SrsMedia {
  readonly callId: string;
  readonly localStream: MediaStream;
  readonly onRemoteStream: (stream: MediaStream) => void;
  /** Both ways are open, for the first time or again. */
  readonly onConnected: () => void;
  readonly onStalled: () => void;
  readonly onFailure: (text: string) => void;
}

const connectionFailedText = '媒体网关连接失败';
const stepLimitMs = 10_000;
/** The other side may take a while until it sends. */
const playing = { limitMs: 30_000, retryMs: 750 };
const renewalRetryMs = 5_000;
const firstQualityMs = 1_000;
const nextQualityMs = 10_000;
/** After so many looks at which nothing new has arrived, the other side is gone. */
const silence = { lookMs: 5_000, looks: 6 };

/** One call's exchange with the media gateway: sends the own sound and picture there (WHIP) and plays the other side's (WHEP). */
export function createSrsMediaSession({ callId, localStream, onRemoteStream, onConnected, onStalled, onFailure }: SrsMedia) {
  const closing = new AbortController();
  const { signal } = closing;
  const startedAt = Date.now();
  const peers = new Set<RTCPeerConnection>();
  /** What the gateway keeps for this session until it is told to drop it. */
  const resources: URL[] = [];
  let establishedMs: number | undefined;

  async function start(): Promise<void> {
    const session = await callApi.getMediaSession(callId);
    if (session.provider !== 'srs' || pickText(session, 'callId') !== callId) throw new Error('媒体会话回执不匹配');
    renewAfter(leaseSeconds(session)).catch(() => signal.aborted || onFailure('媒体授权续期失败'));
    await connect(session.whipUrl, localStream);
    await insist(playing, () => connect(session.whepUrl));
  }

  /** A lease holds for some time after it should be renewed. Nobody's call ends because the service was away for a moment. */
  async function renewAfter(seconds: number): Promise<void> {
    await pause(seconds * 1_000, signal);
    if (signal.aborted) return;
    const next = await insist({ limitMs: seconds * 1_000, retryMs: renewalRetryMs }, async () => {
      const session = await callApi.getMediaSession(callId);
      if (pickText(session, 'callId') !== callId) throw new Error('媒体租约不匹配');
      return leaseSeconds(session);
    });
    return renewAfter(next);
  }

  /** Tries again until it works, or until the time is up. */
  async function insist<Result>({ limitMs, retryMs }: typeof playing, step: () => Promise<Result>): Promise<Result> {
    const lastTryAt = Date.now() + limitMs;
    for (;;) {
      try {
        return await step();
      } catch (failure) {
        if (signal.aborted || Date.now() >= lastTryAt) throw failure;
        await pause(retryMs, signal);
      }
    }
  }

  /** Sends the given stream to the address, or plays what comes from there. */
  async function connect(address: unknown, source?: MediaStream): Promise<void> {
    assertNotAborted(signal);
    const url = gatewayUrl(address);
    const peer = new RTCPeerConnection({ bundlePolicy: 'max-bundle' });
    peers.add(peer);
    try {
      peer.onconnectionstatechange = () => follow(peer.connectionState);
      if (source) sendTo(peer, source);
      else playFrom(peer);
      preferH264(peer);
      await peer.setLocalDescription(await peer.createOffer());
      await gatherCandidates(peer, signal);
      await peer.setRemoteDescription({ type: 'answer', sdp: await negotiate(url, peer.localDescription?.sdp) });
      if (source) return;
      void watchQuality(peer);
      void watchArrival(peer);
    } catch (failure) {
      peer.close();
      peers.delete(peer);
      throw failure;
    }
  }

  function follow(state: RTCPeerConnectionState): void {
    if (state === 'failed') onFailure(connectionFailedText);
    if (state === 'disconnected') onStalled();
    if (peers.size !== 2 || ![...peers].every(({ connectionState }) => connectionState === 'connected')) return;
    establishedMs ??= Math.min(Date.now() - startedAt, 600_000);
    onConnected();
  }

  function sendTo(peer: RTCPeerConnection, source: MediaStream): void {
    for (const track of source.getTracks()) peer.addTransceiver(track, { direction: 'sendonly', streams: [source] });
  }

  function playFrom(peer: RTCPeerConnection): void {
    const stream = new MediaStream();
    peer.ontrack = ({ track }) => {
      stream.addTrack(track);
      onRemoteStream(stream);
    };
    for (const { kind } of localStream.getTracks()) peer.addTransceiver(kind, { direction: 'recvonly' });
  }

  async function negotiate(url: URL, offer: string | undefined): Promise<string> {
    return withTimeout(signal, stepLimitMs, connectionFailedText, async (ended) => {
      const headers = { 'Content-Type': 'application/sdp' };
      const posting = fetch(url, { method: 'POST', headers, body: offer, credentials: 'omit', signal: ended });
      const answer = await posting.catch(() => {
        throw new Error(connectionFailedText);
      });
      if (!answer.ok) throw new Error(`媒体网关协商失败 (${answer.status})`);
      keepResource(answer.headers.get('Location'), url);
      return answer.text();
    });
  }

  /** Nobody else's resource is ever deleted on a gateway's word. */
  function keepResource(location: string | null, gateway: URL): void {
    if (!location || !URL.canParse(location, gateway)) return;
    const resource = new URL(location, gateway);
    if (resource.origin === gateway.origin && resource.pathname.startsWith('/rtc/v1/')) resources.push(resource);
  }

  async function watchQuality(player: RTCPeerConnection): Promise<void> {
    const { sample } = createCallQualitySampler();
    const report = async () => {
      const quality = sample(await player.getStats());
      if (!quality || signal.aborted || player.connectionState !== 'connected') return;
      const facts = { callId, sampleKey: newRequestId(), connectionEstablishmentMs: establishedMs, iceState: player.iceConnectionState };
      await callApi.reportQos({ ...quality, ...facts });
    };
    await pause(firstQualityMs, signal);
    while (!signal.aborted) {
      await report().catch(() => undefined);
      await pause(nextQualityMs, signal);
    }
  }

  /** The way to the gateway stays open when the other side has vanished. One that is muted, or shows no picture, still sends. */
  async function watchArrival(player: RTCPeerConnection): Promise<void> {
    let arrived = 0;
    let silentLooks = 0;
    while (silentLooks < silence.looks) {
      await pause(silence.lookMs, signal);
      if (signal.aborted) return;
      // What is wrong with the own connection shows in its state.
      if (player.connectionState !== 'connected') continue;
      const count = countArrived(await player.getStats());
      silentLooks = count === arrived ? silentLooks + 1 : 0;
      arrived = count;
      if (silentLooks > 0) onStalled();
      else follow(player.connectionState);
    }
    onFailure(connectionFailedText);
  }

  function close(): void {
    closing.abort(new Error('通话已结束'));
    for (const peer of peers) peer.close();
    peers.clear();
    for (const resource of resources.splice(0)) {
      fetch(resource, { method: 'DELETE', credentials: 'omit', keepalive: true, signal: AbortSignal.timeout(3_000) }).catch(
        () => undefined,
      );
    }
  }

  return { start, close };
}

function gatewayUrl(address: unknown): URL {
  const url = typeof address === 'string' && URL.canParse(address) && new URL(address);
  if (!url || !['https:', 'http:'].includes(url.protocol) || url.username || url.password) throw new Error('媒体地址无效');
  if (url.protocol === 'http:' && !['127.0.0.1', 'localhost'].includes(url.hostname)) throw new Error('媒体网关必须使用 HTTPS');
  return url;
}

function leaseSeconds({ refreshAfterSeconds }: Row): number {
  const seconds = Number(refreshAfterSeconds);
  if (!(seconds >= 10 && seconds <= 300)) throw new Error('媒体租约有效期无效');
  return seconds;
}

/** The one video format that the gateway passes on. */
function preferH264(peer: RTCPeerConnection): void {
  const codecs = RTCRtpReceiver.getCapabilities('video')?.codecs.filter(({ mimeType }) => mimeType.toLowerCase() === 'video/h264');
  for (const transceiver of peer.getTransceivers()) {
    if (transceiver.receiver.track.kind !== 'video') continue;
    if (!codecs?.length) throw new Error('当前浏览器不支持 H.264 通话');
    transceiver.setCodecPreferences(codecs);
  }
}

/** The offer carries all candidates: there is no later chance to send one. */
const gatherCandidates = (peer: RTCPeerConnection, signal: AbortSignal) =>
  withTimeout(
    signal,
    stepLimitMs,
    '媒体候选收集超时',
    () =>
      new Promise<void>((end) => {
        const check = () => peer.iceGatheringState === 'complete' && end();
        peer.addEventListener('icegatheringstatechange', check);
        check();
      }),
  );
