import { asRecord, pickText, type Row, rowsOf, textsOf } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { parseJsonKeepingLongIds } from '#web/shared/api/longIds.ts';
import { desktopBridge } from '#web/shared/desktop/desktopBridge.ts';
import { connectorRequest, holdsConnectorToken, resolveConnectorBaseUrl } from './connectorRequest.ts';

/** What the connector holds for one user on this computer. */
export type LocalConnectorSnapshot = Readonly<ReturnType<typeof readSnapshot>>;
export type LocalActiveRun = Readonly<ReturnType<typeof readActiveRun>>;

export const getLocalState = (userId: BusinessId, signal?: AbortSignal): Promise<LocalConnectorSnapshot> =>
  connectorRequest(`/local/state?userId=${encodeURIComponent(userId)}`, { signal, fallback: '读取本机连接状态失败' }).then(readSnapshot);

const firstRetryMs = 1_500;
const longestRetryMs = 10_000;
/** How long a stream may take to open. */
const openingLimitMs = 10_000;

/** Follows the state for as long as the connector can be reached, and tries again when it cannot. Returns its stop. */
export function subscribeLocalState(
  userId: BusinessId,
  onSnapshot: (snapshot: LocalConnectorSnapshot) => void,
  onLost: () => void,
): () => void {
  if (!userId || typeof EventSource === 'undefined') return () => undefined;
  let stream: EventSource | undefined;
  let retry: ReturnType<typeof setTimeout> | undefined;
  let retryMs = firstRetryMs;
  let stopped = false;

  const connect = async () => {
    const address = await streamAddress(userId);
    if (stopped) return;
    stream = new EventSource(address);
    // Another program may hold the port and never answer, while the host has started the connector on another one: then ask the host again.
    // Without a host there is no other port, and the browser may still be asking the user whether the page may call this computer.
    if (desktopBridge()) retry = setTimeout(tryAgain, openingLimitMs);
    stream.addEventListener('open', () => clearTimeout(retry));
    stream.addEventListener('state', ({ data }: MessageEvent) => {
      retryMs = firstRetryMs;
      const snapshot = asRecord(parseJsonKeepingLongIds(data));
      if (snapshot) onSnapshot(readSnapshot(snapshot));
    });
    stream.addEventListener('error', tryAgain);
  };
  /** `EventSource` itself would reconnect to the same address, but the connector may have another by then. */
  const tryAgain = () => {
    clearTimeout(retry);
    stream?.close();
    onLost();
    retry = setTimeout(connect, retryMs);
    retryMs = Math.min(longestRetryMs, Math.round(retryMs * 1.5));
  };
  void connect();

  return () => {
    stopped = true;
    clearTimeout(retry);
    stream?.close();
  };
}

/** An event stream cannot carry the token in a header, so a ticket stands for it in the address. */
async function streamAddress(userId: BusinessId): Promise<string> {
  const baseUrl = await resolveConnectorBaseUrl();
  const ticket = holdsConnectorToken() && (await fetchTicket(userId).catch(() => ''));
  return `${baseUrl}/local/events?${new URLSearchParams({ userId, ...(ticket && { ticket }) })}`;
}

const fetchTicket = async (userId: BusinessId) =>
  pickText(await connectorRequest('/local/events-ticket', { body: { userId }, limit: 4_000 }), 'ticket');

const readSnapshot = (row: Row) => ({
  ...textsOf(row, 'userId', 'deviceId', 'machineName'),
  localSessions: rowsOf(row.localSessions).map(readLocalSession),
  hostedSessions: rowsOf(row.hostedSessions).map(readHostedSession),
});

/** An agent that takes work from the service: that of all users, or only what its owner sends from elsewhere. */
const readHostedSession = (row: Row) => ({
  agentId: pickText(row, 'agentId'),
  allowCommercial: row.allowCommercial !== false,
});

/** An agent that is connected for its owner's own use. */
const readLocalSession = (row: Row) => ({
  ...textsOf(row, 'agentId', 'displayName'),
  /** Present while the agent works. */
  activeRun: row.status === 'running' ? readActiveRun({ ...row, runId: row.activeRunId, ...asRecord(row.activeRun) }) : undefined,
});

export const readActiveRun = (row: Row) => ({
  ...textsOf(row, 'runId', 'agentId', 'conversationId', 'traceId'),
  stage: pickText(row, 'stage') || '正在本机处理…',
});
