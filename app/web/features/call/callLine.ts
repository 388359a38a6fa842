import { keepSignInUntil } from '#web/shared/account/keepSignIn.ts';
import { assertNotAborted } from '#web/shared/async/withTimeout.ts';
import { ringPeer, sendSignal } from './callSignals.ts';
import type { CallState } from './callState.ts';
import { openLocalMedia } from './localMedia.ts';
import type { CallLine } from './mediaPath.ts';

/** Binds a media path to the call that is now open. `ended` is aborted at its end. */
export function openCallLine(
  { info, localStream, remoteStream, change, move }: CallState,
  ended: AbortSignal,
  fail: (text: string) => void,
): CallLine {
  const untilEnded =
    <Facts extends unknown[]>(report: (...facts: Facts) => unknown) =>
    (...facts: Facts): void => {
      if (!ended.aborted) report(...facts);
    };

  function onEnded(stop: () => void): void {
    if (ended.aborted) stop();
    else ended.addEventListener('abort', stop);
  }

  return {
    getInfo: info.get,

    async openMedia() {
      assertNotAborted(ended);
      const stream = await openLocalMedia(info.get().callType);
      for (const track of stream.getTracks()) {
        onEnded(() => track.stop());
        // Unplugged, or no longer allowed.
        track.onended = untilEnded(() => fail('麦克风或摄像头已断开'));
      }
      assertNotAborted(ended);
      localStream.set(stream);
      return stream;
    },

    async sendOffer({ callId: ownId, ...offer }) {
      assertNotAborted(ended);
      const { conversationId, callType } = info.get();
      // The other side may accept before the service has answered.
      if (ownId) change({ callId: ownId });
      const ringing = ringPeer({ conversationId, callId: ownId, callType, ...offer }, ended);
      keepSignInUntil(ringing.catch(() => undefined));
      const callId = await ringing;
      assertNotAborted(ended);
      if (!callId) throw new Error('服务端未返回通话编号');
      change({ callId });
    },

    async send(type, fields) {
      assertNotAborted(ended);
      const { conversationId, callId } = info.get();
      await sendSignal(type, { conversationId, callId, ...fields });
      assertNotAborted(ended);
    },

    onAccepted: () => !ended.aborted && move('beAccepted'),
    onRemoteStream: untilEnded(remoteStream.set),
    onConnected: untilEnded(() => move('connect', { startedAt: info.get().startedAt || Date.now(), isStalled: false })),
    onStalled: untilEnded(() => change({ isStalled: true })),
    onFailure: untilEnded(fail),
    onEnded,
  };
}
