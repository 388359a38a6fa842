/*
 * Runs a call's media through an SRS session that is created only once the call is accepted. The
 * caller opens its devices in `offer()` and keeps the stream until `hear()` gets 'accept'; the
 * callee opens, accepts and connects in one go.
 */
import { newRequestId } from '#web/shared/session/sessionStore.ts';
import type { CallLine, MediaPath } from './mediaPath.ts';
import { createSrsMediaSession } from './srsMediaSession.ts';

/** Over the media gateway, which lets nobody in before the call is accepted. */
export function gatewayPath(line: CallLine): MediaPath {
  let localStream: MediaStream | undefined;

  async function connect(stream: MediaStream): Promise<void> {
    const session = createSrsMediaSession({ ...line, callId: line.getInfo().callId, localStream: stream });
    // Registered before `start()`, so that a call ending during the negotiation still closes the
    // session.
    line.onEnded(session.close);
    await session.start();
  }

  return {
    async offer() {
      localStream = await line.openMedia();
      await line.sendOffer({ callId: newRequestId(), mediaTransport: 'srs' });
    },
    async accept() {
      const stream = await line.openMedia();
      await line.send('accept', { mediaTransport: 'srs' });
      await connect(stream);
    },
    async hear({ type }) {
      // The stream is tested first: without one, `onAccepted()` is not used up.
      if (type === 'accept' && localStream && line.onAccepted()) await connect(localStream);
    },
  };
}
