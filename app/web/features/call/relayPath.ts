/*
 * Sets up a WebRTC connection confined to the admitted relays. Both sides go through `open()`,
 * which checks the configuration before it touches the devices; the caller then sends an offer and
 * waits for 'answer' in `hear()`, while the callee applies the offer it was created with and
 * replies. Candidates travel separately and may come early, so each direction has a queue that is
 * emptied once its condition is met.
 */
import { callApi } from './callApi.ts';
import type { CallSignal } from './callRecords.ts';
import type { CallLine, MediaPath } from './mediaPath.ts';
import { callRefusalText, iceServersFromConfig } from './relayGate.ts';

/** From window to window, and only through the relays that the service names: neither side learns the other's address. */
export function relayPath(line: CallLine, offer?: CallSignal): MediaPath {
  let connection: RTCPeerConnection | undefined;
  /** Own candidates wait until the call has its id, the other side's until its description is known. */
  const unsent: RTCIceCandidate[] = [];
  const unheard: CallSignal[] = [];

  async function open(): Promise<RTCPeerConnection> {
    const config = await callApi.getIceConfig(line.getInfo().conversationId);
    const iceServers = iceServersFromConfig(config);
    if (iceServers.length === 0) throw new Error(callRefusalText(config));
    const stream = await line.openMedia();

    const opened = new RTCPeerConnection({ iceServers: [...iceServers], iceTransportPolicy: 'relay' });
    // Registered as soon as the connection exists, so that a failure in a later step does not
    // leave it open after the call.
    line.onEnded(() => opened.close());
    // A null candidate marks the end of gathering and is not sent.
    opened.onicecandidate = ({ candidate }) => {
      if (candidate) unsent.push(candidate);
      sendCandidates();
    };
    opened.ontrack = ({ streams }) => line.onRemoteStream(streams[0]);
    opened.onconnectionstatechange = () => {
      if (opened.connectionState === 'connected') line.onConnected();
      if (opened.connectionState === 'disconnected') line.onStalled();
      if (opened.connectionState === 'failed') line.onFailure('媒体连接失败，请检查网络或 TURN 可达性');
    };
    for (const track of stream.getTracks()) opened.addTrack(track, stream);
    connection = opened;
    return opened;
  }

  function sendCandidates(): void {
    if (!line.getInfo().callId) return;
    // `splice(0)` empties the queue as it is read, so no candidate goes out twice. One that fails
    // to send is dropped without ending the call.
    for (const { candidate, sdpMLineIndex } of unsent.splice(0)) {
      line.send('ice-candidate', { candidate, sdpMLineIndex: sdpMLineIndex ?? 0 }).catch(() => undefined);
    }
  }

  async function describe(type: RTCSdpType, sdp: string): Promise<void> {
    await connection?.setRemoteDescription({ type, sdp });
    addCandidates();
  }

  function addCandidates(): void {
    // `addIceCandidate` rejects while there is no remote description, and a candidate taken from
    // the queue too early would be lost.
    if (!connection?.remoteDescription) return;
    for (const { candidate, sdpMLineIndex = 0 } of unheard.splice(0)) {
      connection.addIceCandidate({ candidate, sdpMLineIndex }).catch(() => undefined);
    }
  }

  return {
    async offer() {
      const caller = await open();
      await caller.setLocalDescription(await caller.createOffer());
      await line.sendOffer({ sdp: caller.localDescription?.sdp ?? '' });
      // Candidates gathered since `setLocalDescription` may have been waiting for the call id,
      // which may not exist until the offer is sent.
      sendCandidates();
    },
    async accept() {
      const callee = await open();
      // `createAnswer` needs the other side's offer to be in place.
      await describe('offer', offer?.sdp ?? '');
      await callee.setLocalDescription(await callee.createAnswer());
      await line.send('answer', { sdp: callee.localDescription?.sdp ?? '' });
    },
    // An answer needs a connection, and that is tested before `onAccepted()`, so one that comes
    // too early does not use up the acceptance. A repeated answer is ignored.
    async hear(signal) {
      if (signal.type === 'ice-candidate') {
        unheard.push(signal);
        addCandidates();
      } else if (signal.type === 'answer' && connection && line.onAccepted()) {
        await describe('answer', signal.sdp).catch(() => {
          throw new Error('应答描述无法应用');
        });
      }
    },
  };
}
