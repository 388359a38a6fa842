import { userApi } from '#web/shared/account/userApi.ts';
import { pickFlag, pickText, type Row } from '#web/shared/api/answerReaders.ts';
import { isRefusal, staleSessionError } from '#web/shared/api/requestError.ts';
import { isStaleSession } from '#web/shared/commands/failure.ts';
import { cachedForAccount } from '#web/shared/session/accountCache.ts';
import {
  clearSession,
  currentSessionContext,
  isSessionContextCurrent,
  type SessionAnswer,
  saveSignInSession,
  saveUserId,
} from '#web/shared/session/sessionStore.ts';
import type { OneTimeCodeRequest } from './OneTimeCodeDialog.tsx';

/** Turns what the service answered to a sign-in into the stored session, after the second step where one is asked for. */
export async function completeSignIn(
  answer: Row,
  showCodeRequest: (request?: OneTimeCodeRequest) => void,
  signal?: AbortSignal,
): Promise<void> {
  const session = pickFlag(answer, 'mfaRequired') ? await askForOneTimeCode(answer, showCodeRequest, signal) : answer;
  const accessToken = pickText(session, 'accessToken');
  const refreshToken = pickText(session, 'refreshToken');
  if (!accessToken || !refreshToken) throw new Error('登录响应缺少有效会话，请重新登录');
  // Whoever has left the page meanwhile has changed their mind.
  signal?.throwIfAborted();

  const userId = pickText(session, 'userId') || null;
  store({ accessToken, refreshToken, userId, expiresTime: pickText(session, 'expiresTime') });
  const context = currentSessionContext();
  try {
    await readOwnProfile(readPatiently);
  } catch (failure) {
    // The service was slow, and the window has opened its pages in the meantime.
    if (signal?.aborted) return;
    clearSession(context);
    throw isStaleSession(failure) ? new Error('登录状态已变化，请重试') : failure;
  }
}

function store(session: SessionAnswer): void {
  try {
    saveSignInSession(session);
  } catch {
    // Half a session would pass for a whole one.
    clearSession();
    throw new Error('本机存储空间已满，无法保存登录状态，请清理后重试');
  }
}

/** The provider, too, reads the profile as soon as a session is stored. Both share one request for each sign-in. */
export function readOwnProfile(getProfile = userApi.getProfile): Promise<Row> {
  const context = currentSessionContext();
  const read = async () => {
    const profile = await getProfile();
    saveUserId(pickText(profile, 'userId', 'id'), context);
    return profile;
  };
  return cachedForAccount(`own-profile:${context.generation}`, read, 0);
}

/** The last one comes before the window would open its pages without a profile. */
const retryAfterMs = [500, 1_000, 2_000];

/** What the user has given for this sign-in serves once: a lost answer must not cost them their code, or their scan. */
async function readPatiently(): Promise<Row> {
  const context = currentSessionContext();
  for (const pauseMs of retryAfterMs) {
    try {
      return await userApi.getProfile();
    } catch (failure) {
      if (isRefusal(failure)) throw failure;
      await new Promise((resolve) => setTimeout(resolve, pauseMs));
      if (!isSessionContextCurrent(context)) throw staleSessionError();
    }
  }
  return userApi.getProfile();
}

async function askForOneTimeCode(answer: Row, show: (request?: OneTimeCodeRequest) => void, signal?: AbortSignal): Promise<Row> {
  const mfaToken = pickText(answer, 'mfaToken');
  if (!mfaToken) throw new Error('动态验证码验证会话无效');
  try {
    return await new Promise((onVerified, onCancelled) => {
      const onCancel = () => onCancelled(new Error('已取消动态验证码验证'));
      signal?.addEventListener('abort', onCancel);
      show({ mfaToken, onVerified, onCancel });
    });
  } finally {
    show(undefined);
  }
}
