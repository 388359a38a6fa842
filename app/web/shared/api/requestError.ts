/** The failure of every REST call. Its message is fit to show. */
export class RequestError extends Error {
  override readonly name = 'RequestError';
  /** The envelope's code, else the HTTP status. Absent when no answer came: nobody knows what the service did. */
  readonly code: number | undefined;
  readonly httpStatus: number | undefined;
  readonly body: unknown;
  readonly requestId: string | undefined;

  constructor(message: string, facts: { code?: number; httpStatus?: number; body?: unknown; requestId?: string } = {}) {
    super(message);
    this.code = facts.code;
    this.httpStatus = facts.httpStatus;
    this.body = facts.body;
    this.requestId = facts.requestId?.trim() || undefined;
  }

  get data(): unknown {
    return typeof this.body === 'object' && this.body !== null && 'data' in this.body ? this.body.data : undefined;
  }
}

/** Whether the service itself said no. One that fails, is too busy or stays silent has decided nothing. */
export function isRefusal(failure: unknown): boolean {
  const code = failure instanceof RequestError ? failure.code : undefined;
  return code !== undefined && code !== 408 && code !== 429 && !(code >= 500 && code < 600);
}

export const staleSessionError = (requestId?: string) => new RequestError('账号会话已变化，请重新操作', { code: 409, requestId });
