import { onSessionEvent } from '#web/shared/session/accountWatch.ts';
import { currentSessionContext, newRequestId, readAccessToken, readRefreshToken } from '#web/shared/session/sessionStore.ts';
import { isRefusal } from './requestError.ts';
import { sendRefresh } from './tokenRefresh.ts';

interface Renewal {
  readonly refreshToken: string;
  readonly requestId: string;
  /** The sign-in that the tokens belong to. */
  readonly generation: string | null;
  /** The access token that took the place of this one; undefined when the service refuses to renew it. */
  next?: Promise<string | undefined> | undefined;
}

/**
 * How the access tokens of this window can be renewed once their user has signed out. Only in memory: whoever comes next can read the disk,
 * and their own tokens stand there.
 */
const renewals = new Map<string, Renewal>();
let newest = '';

function rememberTokens(): void {
  const [accessToken, refreshToken, { generation }] = [readAccessToken(), readRefreshToken(), currentSessionContext()];
  if (!accessToken || !refreshToken) return;
  const known = renewals.get(accessToken);
  if (known?.refreshToken === refreshToken && known.generation === generation) return;
  const before = renewals.get(newest);
  // A refresh token serves once: this one was spent for the new tokens.
  if (before?.generation === generation && newest !== accessToken) before.next = Promise.resolve(accessToken);
  renewals.set(accessToken, { refreshToken, requestId: newRequestId(), generation });
  newest = accessToken;
}
rememberTokens();
onSessionEvent(rememberTokens);

/**
 * A new access token for the last requests of a user who has signed out, such as after hours without a network. Undefined when the service
 * has ended their sign-in, too, and while it has not ended here: then its tokens are renewed for all windows.
 */
export async function renewFormerToken(accessToken: string): Promise<string | undefined> {
  const renewal = renewals.get(accessToken);
  if (!renewal || renewal.generation === currentSessionContext().generation) return undefined;
  const { refreshToken, requestId, generation } = renewal;
  renewal.next ??= sendRefresh(refreshToken, requestId).then(
    (renewed) => {
      renewals.set(renewed.accessToken, { refreshToken: renewed.refreshToken, requestId: newRequestId(), generation });
      return renewed.accessToken;
    },
    (failure) => {
      if (isRefusal(failure)) return undefined;
      renewal.next = undefined;
      throw failure;
    },
  );
  return renewal.next;
}

/** The access token under which the service knows that sign-in by now: only with this one can it be ended. */
export async function newestFormerToken(accessToken: string): Promise<string> {
  const next = await renewals.get(accessToken)?.next?.catch(() => undefined);
  return next ? newestFormerToken(next) : accessToken;
}
