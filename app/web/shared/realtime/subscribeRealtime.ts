import { normalizeRealtimeFrame, type RealtimeSignal } from './frames.ts';
import { startLeaderElection } from './leader.ts';
import { createRealtimeSocket } from './socket.ts';

interface Subscriber {
  readonly onSignal: (signal: RealtimeSignal) => void;
  readonly onStatus?: ((connected: boolean) => void) | undefined;
}

const subscribers = new Set<Subscriber>();
let channel: ReturnType<typeof openChannel> | undefined;

/**
 * Calls `onSignal` for each hint that something has changed on the service. `onStatus` is told at once, and on every change, whether hints
 * can come: what happened while they could not has to be read again. Returns its stop.
 */
export function subscribeRealtime(onSignal: Subscriber['onSignal'], onStatus?: Subscriber['onStatus']): () => void {
  const subscriber = { onSignal, onStatus };
  subscribers.add(subscriber);
  channel ??= openChannel();
  onStatus?.(channel.isConnected());
  channel.connect();
  return () => {
    subscribers.delete(subscriber);
    // A change of page unsubscribes and subscribes in one step, which the socket should outlive.
    queueMicrotask(() => {
      if (subscribers.size > 0) return;
      channel?.stop();
      channel = undefined;
    });
  };
}

/** This window's part in the profile's one channel: it holds the socket, or hears from the window that does. */
function openChannel() {
  let connected = false;

  function setConnected(now: boolean) {
    if (now === connected) return;
    connected = now;
    election.broadcastStatus(now);
    tellAll(({ onStatus }) => onStatus?.(now));
  }

  function deliver(frame: unknown): boolean {
    const signal = normalizeRealtimeFrame(frame);
    if (signal) tellAll(({ onSignal }) => onSignal(signal));
    return signal !== undefined;
  }

  const socket = createRealtimeSocket({
    isLeader: () => election.isLeader(),
    onStatus: setConnected,
    onFrame(frame) {
      if (deliver(frame)) election.broadcastFrame(frame);
    },
  });

  const election = startLeaderElection({
    getStatus: () => connected,
    onRelayedStatus: setConnected,
    onRelayedFrame: deliver,
    onBecomeLeader() {
      // The connection of the former leader is gone.
      setConnected(false);
      socket.connectRealtime();
    },
    onResignLeader: () => socket.closeRealtime('resigned-leadership'),
  });

  return {
    isConnected: () => connected,
    connect: socket.connectRealtime,
    stop() {
      socket.stop();
      election.stop();
    },
  };
}

function tellAll(tell: (subscriber: Subscriber) => void) {
  for (const subscriber of [...subscribers]) {
    try {
      tell(subscriber);
    } catch (failure) {
      console.error('[realtime]', failure);
    }
  }
}
