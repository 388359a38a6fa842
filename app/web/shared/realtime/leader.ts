import { newRequestId } from '#web/shared/session/sessionStore.ts';

/**
 * The windows of a profile agree on one leader, which alone speaks with the service and tells the others what it hears.
 * Of two that want to lead, the one that started first does.
 */

export interface LeaderElection {
  isLeader(): boolean;
  /** Both reach the other windows only while this one leads. */
  broadcastFrame(payload: unknown): void;
  broadcastStatus(connected: boolean): void;
  stop(): void;
}

interface ElectionCallbacks {
  onBecomeLeader(): void;
  onResignLeader(): void;
  onRelayedFrame(payload: unknown): void;
  onRelayedStatus(connected: boolean): void;
  /** Whether the leader's socket is open. */
  getStatus(): boolean;
}

interface Candidate {
  readonly tabId: string;
  readonly startedAt: number;
}

type Message =
  | (Candidate & { readonly kind: 'claim' })
  | (Candidate & { readonly kind: 'heartbeat' | 'incumbent'; readonly connected: boolean })
  | { readonly kind: 'status'; readonly tabId: string; readonly connected: boolean }
  | { readonly kind: 'frame'; readonly tabId: string; readonly payload: unknown }
  | { readonly kind: 'resign'; readonly tabId: string };

const heartbeatMs = 2_000;
const silenceMs = 2 * heartbeatMs + 500;
const claimMs = 300;

export function startLeaderElection(callbacks: ElectionCallbacks): LeaderElection {
  const self: Candidate = { tabId: newRequestId(), startedAt: Date.now() };
  const channel = openChannel();
  let leading = false;
  let heardLeaderAt = Date.now();
  let claim: ReturnType<typeof setTimeout> | undefined;

  const post = (message: Message) => channel?.postMessage(message);
  const postStanding = (kind: 'heartbeat' | 'incumbent') => post({ kind, ...self, connected: callbacks.getStatus() });

  function claimLeadership() {
    if (leading || claim) return;
    post({ kind: 'claim', ...self });
    claim = setTimeout(() => {
      claim = undefined;
      leading = true;
      callbacks.onBecomeLeader();
      postStanding('heartbeat');
    }, claimMs);
  }

  /** Another window leads or is about to, or this one goes away. */
  function giveWay() {
    heardLeaderAt = Date.now();
    clearTimeout(claim);
    claim = undefined;
    if (!leading) return;
    leading = false;
    post({ kind: 'resign', tabId: self.tabId });
    callbacks.onResignLeader();
  }

  function hear(message: Message) {
    switch (message.kind) {
      case 'claim':
        // Windows that start or lose their leader together all claim: the younger ones step back before each opens a socket.
        if (precedes(message, self)) giveWay();
        else if (leading) postStanding('incumbent');
        else if (claim) post({ kind: 'claim', ...self });
        return;
      case 'heartbeat':
      case 'incumbent':
        // If there are two leaders, the younger one is told at once: the next heartbeat of a hidden window may be a minute away.
        if (leading && precedes(self, message)) return postStanding('incumbent');
        giveWay();
        return callbacks.onRelayedStatus(message.connected);
      case 'status':
        if (!leading) callbacks.onRelayedStatus(message.connected);
        return;
      case 'frame':
        return callbacks.onRelayedFrame(message.payload);
      case 'resign':
        return claimLeadership();
    }
  }

  const watch = setInterval(() => {
    if (leading) postStanding('heartbeat');
    else if (Date.now() - heardLeaderAt > silenceMs) claimLeadership();
  }, heartbeatMs);
  // A page lives on for a moment after it was closed: it must not answer that it still leads.
  window.addEventListener('pagehide', giveWay);
  if (channel) channel.onmessage = (event: MessageEvent<Message>) => hear(event.data);
  claimLeadership();

  return {
    isLeader: () => leading,
    broadcastFrame: (payload) => leading && post({ kind: 'frame', tabId: self.tabId, payload }),
    broadcastStatus: (connected) => leading && post({ kind: 'status', tabId: self.tabId, connected }),
    stop() {
      clearInterval(watch);
      window.removeEventListener('pagehide', giveWay);
      giveWay();
      channel?.close();
    },
  };
}

const precedes = (one: Candidate, other: Candidate) =>
  one.startedAt === other.startedAt ? one.tabId < other.tabId : one.startedAt < other.startedAt;

/** Without a channel the window hears of no other and leads for itself. */
function openChannel(): BroadcastChannel | undefined {
  try {
    return new BroadcastChannel('vizid-im-leader');
  } catch {
    return undefined;
  }
}
