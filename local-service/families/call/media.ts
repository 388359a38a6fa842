import { useH264 as h264, MediaStreamTrack, useOPUS as opus, RTCPeerConnection, type RTCRtpTransceiver } from 'werift';

/** Answers a window's offer; both carry all their candidates. With a source, the window gets what comes from there. */
export async function answerOffer(sdp: string, source?: RTCPeerConnection): Promise<RTCPeerConnection> {
  const codecs = { audio: [opus()], video: [h264()] };
  const connection = new RTCPeerConnection({ codecs, iceServers: [], bundlePolicy: 'max-bundle' });
  await connection.setRemoteDescription({ type: 'offer', sdp });
  if (source) for (const transceiver of connection.getTransceivers()) await passOn(source, transceiver);
  await connection.setLocalDescription(await connection.createAnswer());
  return connection;
}

async function passOn(source: RTCPeerConnection, transceiver: RTCRtpTransceiver) {
  const receiver = source.getReceivers().find(({ kind }) => kind === transceiver.kind);
  if (!receiver) return;
  const { track } = receiver;
  const copy = new MediaStreamTrack({ kind: transceiver.kind });
  transceiver.setDirection('sendonly');
  await transceiver.sender.replaceTrack(copy);
  track.onReceiveRtp.subscribe((packet) => copy.writeRtp(packet.clone()));
  // A new player can show nothing before it has a whole picture.
  transceiver.sender.onPictureLossIndication.subscribe(() => void (track.ssrc && receiver.sendRtcpPLI(track.ssrc)));
}
