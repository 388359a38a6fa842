import { asRecord, pickText, type Row } from '#web/shared/api/answerReaders.ts';
import { parseJsonKeepingLongIds } from '#web/shared/api/longIds.ts';
import { assertNotAborted, withTimeout } from '#web/shared/async/withTimeout.ts';
import { desktopBridge } from '#web/shared/desktop/desktopBridge.ts';

export interface ConnectorRequest {
  /** Without one the request is a GET. */
  readonly body?: object;
  readonly traceId?: string;
  /** In milliseconds. */
  readonly limit?: number;
  readonly signal?: AbortSignal | undefined;
  /** What a failure says when the connector gives no reason. */
  readonly fallback?: string;
}

/** Reads the response as it comes, a refusal too. */
type AnswerReader<Answer> = (response: Response) => Promise<Answer>;

/**
 * One call of the local connector. Gives the record it answers with and fails with the text of its refusal, unless `answer` reads
 * the response in another way.
 */
export function connectorRequest<Answer>(
  path: string,
  request: ConnectorRequest & { readonly answer: AnswerReader<Answer> },
): Promise<Answer>;
export function connectorRequest(path: string, request: ConnectorRequest): Promise<Row>;
export function connectorRequest(path: string, request: ConnectorRequest & { readonly answer?: AnswerReader<unknown> }): Promise<unknown> {
  const { limit, fallback = '', answer = acceptedRecord(fallback) } = request;
  const send = async (signal: AbortSignal | undefined) => {
    const address = (await resolveConnectorBaseUrl()) + path;
    try {
      return await answer(await fetch(address, { ...wireForm(path, request), signal }));
    } catch (failure) {
      assertNotAborted(signal);
      // A lost connection fails with a TypeError in the browser's own words.
      throw failure instanceof TypeError ? new ConnectorUnreachableError({ cause: failure }) : failure;
    }
  };
  return limit ? withTimeout(request.signal, limit, fallback, send) : send(request.signal);
}

/** The connector gave no answer: nothing listens there, or the browser keeps the page away from this computer's programs. */
export class ConnectorUnreachableError extends Error {
  constructor(options?: ErrorOptions) {
    super('无法访问本机连接器。请到「本机连接与接入工具」下载安装并启动客户端；已安装时请检查浏览器的本地网络访问权限。', options);
  }
}

let baseUrl = 'http://127.0.0.1:5188';
let token = '';

/** Accepts only an address on this computer. Returns the one in use. */
export function setConnectorBaseUrl(address = ''): string {
  if (/^http:\/\/(?:127\.0\.0\.1|localhost):\d+$/.test(address)) baseUrl = address;
  return baseUrl;
}

export function setConnectorToken(text = ''): string {
  token = text.trim() || token;
  return token;
}

export const holdsConnectorToken = () => token !== '';

/** Asks the host before each call, since a connector that was started again has another token and may have another port. */
export async function resolveConnectorBaseUrl(): Promise<string> {
  const info = await desktopBridge()
    ?.getConnectorInfo?.()
    .catch(() => undefined);
  if (!info?.ok) return baseUrl;
  setConnectorToken(info.authToken);
  return setConnectorBaseUrl(info.baseUrl);
}

/** The answer's record, or nothing when its body is none. */
export const readRecord = async (response: Response): Promise<Row | undefined> => asRecord(parseJsonKeepingLongIds(await response.text()));

export const acceptedRecord =
  (fallback: string): AnswerReader<Row> =>
  async (response) => {
    const record = await readRecord(response);
    if (response.ok && record) return record;
    throw new Error(pickText(record ?? {}, 'error') || fallback);
  };

function wireForm(path: string, { body, traceId }: ConnectorRequest): RequestInit {
  // Another program may hold the port, which only this request finds out. So it carries no token.
  if (path === '/health') return {};
  return {
    method: body ? 'POST' : 'GET',
    headers: {
      ...(body && { 'Content-Type': 'application/json' }),
      ...(token && { 'X-Connector-Token': token }),
      ...(traceId && { 'X-Trace-Id': traceId, 'X-Request-Id': traceId }),
    },
    body: body && JSON.stringify(body),
  };
}
