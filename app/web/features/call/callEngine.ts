import { withTimeout } from '#web/shared/async/withTimeout.ts';
import { failureText } from '#web/shared/commands/failure.ts';
import { onAccountChange } from '#web/shared/session/accountWatch.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';
import { callApi } from './callApi.ts';
import { openCallLine } from './callLine.ts';
import { type CallSignal, toCallSignals } from './callRecords.ts';
import { type CallType, callFailedText, idleCall } from './callRules.ts';
import { tellPeer } from './callSignals.ts';
import { createCallState, endingSignals } from './callState.ts';
import { gatewayPath } from './gatewayPath.ts';
import type { CallLine, MediaPath } from './mediaPath.ts';
import { relayPath } from './relayPath.ts';

interface OpenCall {
  readonly line: CallLine;
  /** Aborted at the end of the call, which stops all that was started for it. */
  readonly ending: AbortController;
  /** Known once the caller has asked which one the service offers. */
  path?: MediaPath;
}

/** A network that does not answer keeps nobody from the next call for longer. */
const goodbyeMs = 3_000;

/** Holds the one call of the window, agrees on it with the other side, and lets nothing run on after it. */
export function createCallEngine() {
  const state = createCallState();
  const { info, localStream, remoteStream, move } = state;
  const handledSignalIds = new Set<string>();
  /** Calls that are over before this window has read their offer. */
  const endedElsewhere = new Set<string>();
  const otherWindows = new BroadcastChannel('telvaro-call-signals');
  let call: OpenCall | undefined;

  function openCall(): OpenCall {
    const ending = new AbortController();
    call = { ending, line: openCallLine(state, ending.signal, fail) };
    return call;
  }

  /** Ends when the offer is out, and fails with a text to show. */
  async function startCall(conversationId: string, peerUserId: string, callType: CallType): Promise<void> {
    if (!move('dial', { ...idleCall, conversationId, peerUserId, callType })) throw new Error('当前已有进行中的通话');
    const started = openCall();
    await setUp(started, async () => {
      const { enabled, signalingVersion } = await callApi.getMediaCapabilities();
      started.path = (enabled === true && signalingVersion === 1 ? gatewayPath : relayPath)(started.line);
      await started.path.offer();
    });
  }

  async function acceptCall(): Promise<void> {
    const path = call?.path;
    if (!call || !path || !move('accept')) return;
    stopRingingElsewhere(info.get());
    await setUp(call, path.accept);
  }

  /** This window has decided about the call. One that rang on would call the line busy for whoever calls next. */
  function stopRingingElsewhere({ callId }: Pick<CallSignal, 'callId'>): void {
    otherWindows.postMessage([{ signalId: newRequestId(), callId, type: 'timeout' }]);
  }

  /** A failure ends the call and is passed on. What fails after the end concerns nobody. */
  async function setUp({ ending }: OpenCall, step: () => Promise<void>): Promise<void> {
    try {
      await step();
    } catch (failure) {
      if (ending.signal.aborted) return;
      const text = reasonOf(failure);
      fail(text);
      throw new Error(text);
    }
  }

  function fail(text: string): void {
    const failed = info.get();
    teardown(text);
    void tellPeer(failed, 'failed', { failureReason: text.slice(0, 64) });
  }

  function rejectCall(): Promise<void> {
    const refused = info.get();
    stopRingingElsewhere(refused);
    teardown();
    return tellPeer(refused, 'reject');
  }

  async function hangup(): Promise<void> {
    if (!move('hangUp')) return;
    const left = call;
    // Before the network is asked, which may take long or fail.
    stopMedia();
    await withTimeout(undefined, goodbyeMs, '', () => tellPeer(info.get(), 'hangup')).catch(() => undefined);
    // The other side may have been faster, and a new call have begun.
    if (call === left) teardown();
  }

  function teardown(error = ''): void {
    stopMedia();
    call = undefined;
    move('end', { ...idleCall, error });
  }

  function stopMedia(): void {
    call?.ending.abort(new Error('通话已结束'));
    localStream.set(undefined);
    remoteStream.set(undefined);
  }

  function toggle(kind: 'audio' | 'video'): void {
    const tracks = localStream
      .get()
      ?.getTracks()
      .filter((track) => track.kind === kind);
    if (!tracks) return;
    const isMuted = !info.get()[`${kind}Muted`];
    for (const track of tracks) track.enabled = !isMuted;
    state.change({ [`${kind}Muted`]: isMuted });
    const { audioMuted, videoMuted } = info.get();
    void tellPeer(info.get(), 'media-state', { audioMuted, videoMuted });
  }

  /** Reads the signals that wait for the user, and acts on them. Never fails. */
  async function pumpPendingSignals(): Promise<void> {
    const answer = await callApi.getPendingSignals().catch(() => undefined);
    const signals = toCallSignals(answer).toSorted((one, other) => one.serverTime - other.serverTime);
    otherWindows.postMessage(signals);
    for (const signal of signals) {
      handleSignal(signal);
      callApi.acknowledgeSignal(signal.signalId).catch(() => undefined);
    }
  }

  /** What one window has acknowledged, the service no longer tells the others: they would ring on, or film on, after the end. */
  otherWindows.onmessage = ({ data }: MessageEvent<readonly CallSignal[]>) => {
    for (const signal of data) {
      if (endingSignals.has(signal.type)) endedElsewhere.add(signal.callId);
      if (signal.callId === info.get().callId) handleSignal(signal);
    }
  };

  function handleSignal(signal: CallSignal): void {
    if (handledSignalIds.has(signal.signalId)) return;
    handledSignalIds.add(signal.signalId);
    if (signal.type === 'offer') receiveOffer(signal);
    else if (call && signal.callId && signal.callId === info.get().callId) hearPeer(call, signal);
  }

  function receiveOffer(offer: CallSignal): void {
    if (endedElsewhere.has(offer.callId)) return;
    const { callId, conversationId, senderId: peerUserId } = offer;
    const callType = offer.callType === 'audio' ? 'audio' : 'video';
    if (move('ring', { ...idleCall, role: 'callee', callId, conversationId, peerUserId, callType })) {
      const ringing = openCall();
      ringing.path = offer.mediaTransport === 'srs' ? gatewayPath(ringing.line) : relayPath(ringing.line, offer);
    } else {
      stopRingingElsewhere(offer);
      void tellPeer(offer, 'busy');
    }
  }

  function hearPeer(own: OpenCall, signal: CallSignal): void {
    const reason = endingSignals.get(signal.type);
    const { path } = own;
    if (reason !== undefined) teardown(reason);
    // The end of the call tells of a failure.
    else if (path) setUp(own, () => path.hear(signal)).catch(() => undefined);
  }

  onAccountChange(
    () => {
      teardown();
      handledSignalIds.clear();
    },
    { everyClear: true, tokenRemoval: true },
  );
  window.addEventListener('pagehide', () => {
    // A call that only rings here may be taken in another window.
    if (info.get().state !== 'incoming') void hangup();
  });

  return {
    getInfo: info.get,
    subscribe: info.subscribe,
    subscribeLocalStream: localStream.subscribe,
    subscribeRemoteStream: remoteStream.subscribe,
    startCall,
    acceptCall,
    rejectCall,
    hangup,
    toggleAudio: () => toggle('audio'),
    toggleVideo: () => toggle('video'),
    pumpPendingSignals,
  };
}

export const callEngine = createCallEngine();

/** The browser words its own failures in English and for developers. */
const reasonOf = (failure: unknown) =>
  failure instanceof DOMException || failure instanceof TypeError ? callFailedText : failureText(failure, callFailedText);
