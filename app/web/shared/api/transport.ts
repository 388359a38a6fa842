import { dropRequest } from '#web/shared/desktop/desktopBridge.ts';
import { parseJsonKeepingLongIds } from './longIds.ts';
import { hearServiceTime } from './serviceClock.ts';

export interface WireRequest {
  readonly method: string;
  readonly url: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body?: BodyInit | undefined;
  readonly timeout: number;
  readonly signal?: AbortSignal | undefined;
  readonly keepalive?: boolean | undefined;
  /** Hands the body over unread. A JSON answer is read all the same: it is a refusal. */
  readonly stream?: boolean | undefined;
  /** Parses the text of the answer. When it throws, the request counts as unanswered. */
  readonly parse?: ((text: string) => unknown) | undefined;
}

export interface WireAnswer {
  readonly status: number;
  readonly ok: boolean;
  readonly body: unknown;
}

/** No answer came. */
export class TransportError extends Error {
  readonly fault: 'cancelled' | 'timeout' | 'network';

  constructor(fault: TransportError['fault']) {
    super(faultTexts[fault]);
    this.fault = fault;
  }
}

const faultTexts = {
  cancelled: '请求已取消',
  timeout: '服务端响应超时，请稍后重试',
  network: '网络连接失败，请检查网络后重试',
} as const;

/** Whether the page is being left for good. Noted before any other listener runs, because the requests may already fail by then. */
let isLeft = false;
window.addEventListener(
  'pagehide',
  ({ persisted }) => {
    isLeft = !persisted;
  },
  { capture: true },
);

export async function transmit(request: WireRequest): Promise<WireAnswer> {
  const clock = new AbortController();
  const timer = setTimeout(() => clock.abort(), request.timeout);
  const signal = request.signal ? AbortSignal.any([request.signal, clock.signal]) : clock.signal;
  try {
    const { url, method, headers, body: sent, keepalive } = request;
    // The browser's cache would answer the next user, too, and make a read wait for an earlier one of the same address that hangs.
    const cache = 'no-store';
    const answer = await fetch(url, { method, headers, body: sent, keepalive, signal, cache });
    hearServiceTime(answer);
    const isStream = request.stream && answer.ok && !answer.headers.get('content-type')?.includes('json');
    const isUnread = isStream || answer.status === 204;
    const body = isUnread ? answer.body : (request.parse ?? parseJsonKeepingLongIds)(await answer.text());
    // The service always answers in JSON. Anything else, such as a web page or an empty body, comes from a proxy or a hotel's sign-in page.
    if (answer.ok && typeof body === 'string') throw new TransportError('network');
    return { status: answer.status, ok: answer.ok, body };
  } catch {
    dropRequest(request.headers);
    // Leaving the page breaks off its requests. No caller may take that for a failure: a reload during a sign-in would end it.
    if (isLeft) await new Promise(() => undefined);
    throw new TransportError(request.signal?.aborted ? 'cancelled' : clock.signal.aborted ? 'timeout' : 'network');
  } finally {
    clearTimeout(timer);
  }
}
