import { type CallInfo, callFailedText, idleCall } from './callRules.ts';

type CallMove = 'dial' | 'ring' | 'accept' | 'beAccepted' | 'connect' | 'hangUp' | 'end';

/** The state that follows when something happens to a call. What a state does not name changes nothing there. */
const moves: Readonly<Record<CallInfo['state'], Partial<Record<CallMove, CallInfo['state']>>>> = {
  idle: { dial: 'outgoing', ring: 'incoming' },
  outgoing: { beAccepted: 'connecting', hangUp: 'ending', end: 'idle' },
  incoming: { accept: 'connecting', hangUp: 'ending', end: 'idle' },
  connecting: { connect: 'active', hangUp: 'ending', end: 'idle' },
  active: { connect: 'active', hangUp: 'ending', end: 'idle' },
  ending: { end: 'idle' },
};

/** Signals of the other side that end the call, each with what there is to say about it. */
export const endingSignals: ReadonlyMap<string, string> = new Map([
  ['hangup', ''],
  ['timeout', ''],
  ['reject', '对方已拒接'],
  ['busy', '对方忙线中'],
  ['failed', callFailedText],
]);

export type CallState = ReturnType<typeof createCallState>;

/** How the call stands, for those who show it. */
export function createCallState() {
  const info = createLiveValue(idleCall);
  const change = (facts: Partial<CallInfo>) => info.set({ ...info.get(), ...facts });
  return {
    info,
    localStream: createLiveValue<MediaStream | undefined>(undefined),
    remoteStream: createLiveValue<MediaStream | undefined>(undefined),
    change,
    /** False, and nothing changed, where the state does not allow the move. */
    move(step: CallMove, facts: Partial<CallInfo> = {}): boolean {
      const state = moves[info.get().state][step];
      if (state) change({ ...facts, state });
      return state !== undefined;
    },
  };
}

/** A value that tells each new listener how it stands, and all of them whenever it changes. */
function createLiveValue<Value>(initial: Value) {
  const listeners = new Set<(value: Value) => void>();
  let current = initial;
  return {
    get: () => current,
    set(value: Value): void {
      current = value;
      for (const listener of listeners) tell(listener, value);
    },
    subscribe(listener: (value: Value) => void): () => void {
      listeners.add(listener);
      tell(listener, current);
      return () => void listeners.delete(listener);
    },
  };
}

/** A fault of a screen must not keep a call, and its camera, from ending. */
function tell<Value>(listener: (value: Value) => void, value: Value): void {
  try {
    listener(value);
  } catch (failure) {
    console.error('[call]', failure);
  }
}
