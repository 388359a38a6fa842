import { apiBaseUrl, appClientType, clientSource } from '#web/buildSettings.ts';
import { pause } from '#web/shared/async/pause.ts';
import { onSessionEvent } from '#web/shared/session/accountWatch.ts';
import {
  currentSessionContext,
  isSessionContextCurrent,
  readAccessToken,
  readRefreshToken,
  refreshRequestId,
  type SessionContext,
  saveRefreshedSession,
} from '#web/shared/session/sessionStore.ts';
import { pickText, recordOrEmpty } from './answerReaders.ts';
import { envelopeCode, envelopeMessage, isSuccessCode } from './envelope.ts';
import { isRefusal, RequestError, staleSessionError } from './requestError.ts';
import { TransportError, transmit, type WireAnswer } from './transport.ts';

interface PendingRefresh {
  readonly context: SessionContext;
  readonly abort: AbortController;
  readonly token: Promise<string>;
}

let pending: PendingRefresh | undefined;
const successorLimitMs = 1_500;

/** A new access token for this sign-in. All who ask while one is on its way wait for the same answer. */
export function refreshAccessTokenOnce(context: SessionContext): Promise<string> {
  dropStaleRefresh();
  if (!isSessionContextCurrent(context)) return Promise.reject(staleSessionError());
  pending ??= startRefresh(context);
  return pending.token;
}

export const refreshAccessToken = () => refreshAccessTokenOnce(currentSessionContext());

function startRefresh(context: SessionContext): PendingRefresh {
  const abort = new AbortController();
  const token = requestTokenRefresh(context, abort.signal)
    .catch((failure: unknown) => {
      throw isSessionContextCurrent(context) ? failure : staleSessionError();
    })
    .finally(() => {
      if (pending === refresh) pending = undefined;
    });
  const refresh = { context, abort, token };
  return refresh;
}

function dropStaleRefresh(): void {
  if (!pending || isSessionContextCurrent(pending.context)) return;
  pending.abort.abort();
  pending = undefined;
}

onSessionEvent(dropStaleRefresh);

async function requestTokenRefresh(context: SessionContext, signal: AbortSignal): Promise<string> {
  const refreshToken = readRefreshToken();
  if (!refreshToken) throw new RequestError('登录已过期，请重新登录', { code: 401 });
  return withRefreshLock(signal, async () => {
    // A refresh token works once. While this window waited, another one may have spent it and stored its successor.
    if (readRefreshToken() !== refreshToken) return storedAccessToken();
    const answer = await sendRefresh(refreshToken, signal).catch(async (failure: unknown) => {
      if (!isRefusal(failure) || !(await hasSuccessor(refreshToken, signal))) throw failure;
    });
    if (!isSessionContextCurrent(context)) throw staleSessionError();
    if (!answer || readRefreshToken() !== refreshToken) return storedAccessToken();
    const renewed = { ...answer, userId: pickText(answer, 'userId') || null, expiresTime: pickText(answer, 'expiresTime') || null };
    if (!saveRefreshedSession(renewed, context)) throw staleSessionError();
    return renewed.accessToken;
  });
}

/** Whether another window has used the refresh token first. Waits for its new tokens, which may arrive here a moment late. */
async function hasSuccessor(refreshToken: string, signal: AbortSignal): Promise<boolean> {
  const isSpent = () => readRefreshToken() !== refreshToken;
  // Not `Date.now()`, because the user may set the clock back meanwhile.
  const lastLookAt = performance.now() + successorLimitMs;
  while (!isSpent() && !signal.aborted && performance.now() < lastLookAt) await pause(50, signal);
  return isSpent() && readRefreshToken() !== null;
}

/** Windows of one profile refresh one after the other. Without locks (plain http pages) they rely on the checks above. */
function withRefreshLock(signal: AbortSignal, refresh: () => Promise<string>): Promise<string> {
  if (!navigator.locks) return refresh();
  return new Promise((resolve, reject) => {
    const refreshInTurn = async () => {
      const token = refresh();
      resolve(token);
      await token;
      // The next window reads the store, and what this one wrote reaches it a moment late.
      await new Promise((end) => setTimeout(end, 100));
    };
    navigator.locks.request('telvaro-token-refresh', { signal }, refreshInTurn).catch(reject);
  });
}

function storedAccessToken(): string {
  const token = readAccessToken();
  if (!token) throw staleSessionError();
  return token;
}

async function sendRefresh(refreshToken: string, signal: AbortSignal) {
  const { status, ok, body } = await transmit({
    method: 'POST',
    url: `${apiBaseUrl}/app-api/vizid/app/auth/token/refresh?clientType=${appClientType}`,
    headers: {
      'Content-Type': 'application/json',
      'X-Client-Type': String(appClientType),
      'X-Client-Source': clientSource,
      'X-Request-Id': refreshRequestId(),
    },
    body: JSON.stringify({ refreshToken }),
    timeout: 15_000,
    signal,
  }).catch((failure: unknown) => {
    throw failure instanceof TransportError ? new RequestError(failure.message) : failure;
  });
  const code = envelopeCode(body, status);
  const data = recordOrEmpty(recordOrEmpty(body).data);
  const accessToken = pickText(data, 'accessToken');
  const renewedToken = pickText(data, 'refreshToken');
  if (ok && isSuccessCode(code) && accessToken && renewedToken) return { ...data, accessToken, refreshToken: renewedToken };
  throw new RequestError(envelopeMessage(body) ?? '登录刷新失败', { code: refusalCode({ status, ok, body }), httpStatus: status, body });
}

/** The code of an answer without new tokens; undefined when the answer does not come from the service. */
function refusalCode({ status, ok, body }: WireAnswer): number | undefined {
  const code = envelopeCode(body, status);
  if (!isSuccessCode(code)) return code;
  // The service reports success but sends no tokens. The old refresh token is spent, so the user has to sign in again.
  if (ok && code !== undefined) return 401;
  // Such as the sign-in page of a hotel's network, or the page of a firewall.
  const isForeign = ok || (typeof body === 'string' && body !== '' && status !== 401);
  return isForeign ? undefined : status;
}
