import { apiBaseUrl } from '#web/buildSettings.ts';
import { analyticsIdentity } from './analyticsIdentity.ts';

export type AnalyticsEventType =
  | 'session_start'
  | 'page_view'
  | 'page_engagement'
  | 'click'
  | 'exposure'
  | 'filter_change'
  | 'upload_select'
  | 'form_submit'
  | 'form_abandon'
  | 'search'
  | 'scroll_depth'
  | 'performance'
  | 'error'
  | 'network_change'
  | 'app_foreground'
  | 'app_background';

export interface AnalyticsEvent {
  readonly eventId: string;
  readonly eventType: AnalyticsEventType;
  readonly pageCode: string;
  readonly elementCode: string;
  readonly pageViewId: string;
  readonly sessionId: string;
  readonly occurredAt: number;
  readonly value: number;
  readonly outcome: string;
  readonly referrer: string;
}

interface QueuedEvent {
  readonly event: AnalyticsEvent;
  /** The access token it was recorded under; empty when nobody was signed in. */
  readonly token: string;
  attempts: number;
}

const capacity = 200;
const batchSize = 20;
const maxAttempts = 3;
const sendTimeoutMs = 8_000;

let queue: QueuedEvent[] = [];
let sending = false;
/** The token that the service refused. Its events have nowhere to go. */
let deadToken: string | undefined;

export function queueEvent(event: AnalyticsEvent, token: string): void {
  if (token === deadToken) return;
  queue = [...queue, { event, token, attempts: 0 }].slice(-capacity);
  if (queue.length >= batchSize) void flushAnalytics();
}

/** Sends what is queued, batch after batch, until all is gone or a batch fails. */
export async function flushAnalytics(): Promise<void> {
  if (sending) return;
  sending = true;
  while (queue[0] && (await sendBatch(queue[0].token)));
  sending = false;
}

/** Sends the oldest events of one token, and tells whether the service has settled them. */
async function sendBatch(token: string): Promise<boolean> {
  const batch = queue.filter((entry) => entry.token === token).slice(0, batchSize);
  for (const entry of batch) entry.attempts += 1;
  const outcome = await postEvents(
    batch.map((entry) => entry.event),
    token,
  );
  if (outcome === 'refused') deadToken = token;
  const settled = outcome !== 'failed';
  const isDone = (entry: QueuedEvent) => batch.includes(entry) && (settled || entry.attempts >= maxAttempts);
  queue = queue.filter((entry) => entry.token !== deadToken && !isDone(entry));
  return settled;
}

async function postEvents(events: readonly AnalyticsEvent[], token: string): Promise<'delivered' | 'refused' | 'failed'> {
  try {
    const answer = await fetch(`${apiBaseUrl}/app-api/vizid/app/analytics/batch`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) },
      body: JSON.stringify({ ...analyticsIdentity(), events }),
      keepalive: true,
      signal: AbortSignal.timeout(sendTimeoutMs),
    });
    if (isRefusal(answer.status)) return 'refused';
    const code = (await answer.json())?.code ?? 0;
    if (isRefusal(code)) return 'refused';
    // Events that the service finds malformed get no better by sending them again.
    const isMalformed = answer.status === 400 || code === 400;
    return isMalformed || (answer.ok && (code === 0 || code === 200)) ? 'delivered' : 'failed';
  } catch {
    return 'failed';
  }
}

const isRefusal = (code: unknown) => code === 401 || code === 403;
