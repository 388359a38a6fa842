import { createContext, type ReactNode, useContext, useEffect, useState, useSyncExternalStore } from 'react';
import { userApi } from '#web/shared/account/userApi.ts';
import { pickText, type Row } from '#web/shared/api/answerReaders.ts';
import { RequestError } from '#web/shared/api/requestError.ts';
import { onSessionEvent } from '#web/shared/session/accountWatch.ts';
import { clearSession, currentSessionContext, hasSession, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { signInApi } from './signInApi.ts';

export type UserProfile = Row;

export interface AuthState {
  readonly status: 'checking' | 'authenticated' | 'anonymous';
  readonly profile: UserProfile | null;
  readonly login: (mobile: string, password: string) => Promise<void>;
  readonly logout: () => Promise<void>;
}

const AuthContext = createContext<AuthState | null>(null);

export function useAuth(): AuthState {
  const auth = useContext(AuthContext);
  if (!auth) throw new Error('useAuth must be used inside AuthProvider');
  return auth;
}

/** Follows the stored session, whichever window changes it. A profile counts only for the sign-in it was read for. */
export function AuthProvider({ children }: { readonly children: ReactNode }) {
  const signIn = useSyncExternalStore(onSessionEvent, currentSignIn);
  const [read, setRead] = useState<{ readonly signIn: string; readonly profile: UserProfile | null }>();

  useEffect(() => {
    if (!signIn) return;
    let current = true;
    const context = currentSessionContext();
    const settle = (profile: UserProfile | null) => {
      if (current) setRead({ signIn, profile });
    };
    userApi.getProfile().then(settle, (failure) => {
      // Only the service's refusal ends a sign-in, a failing network does not.
      if (failure instanceof RequestError && failure.code === 401) clearSession(context);
      else settle(null);
    });
    return () => {
      current = false;
    };
  }, [signIn]);

  const known = read?.signIn === signIn;
  const auth: AuthState = {
    status: signIn ? (known ? 'authenticated' : 'checking') : 'anonymous',
    profile: known ? read.profile : null,
    login,
    logout,
  };
  return <AuthContext value={auth}>{children}</AuthContext>;
}

export function profileDisplayName(profile: UserProfile | null): string {
  if (!profile) return '未登录';
  return pickText(profile, 'nickName', 'nickname', 'userName', 'mobile', 'userId', 'id') || '已登录用户';
}

function currentSignIn(): string | null {
  const { generation, userId } = currentSessionContext();
  return hasSession() ? `${generation ?? ''}|${userId ?? ''}` : null;
}

async function login(mobile: string, password: string): Promise<void> {
  const answer = await signInApi.passwordLogin(mobile, password);
  const accessToken = pickText(answer, 'accessToken');
  const refreshToken = pickText(answer, 'refreshToken');
  if (!accessToken || !refreshToken) throw new Error('登录响应缺少有效会话，请重新登录');
  saveSignInSession({
    accessToken,
    refreshToken,
    userId: pickText(answer, 'userId') || null,
    expiresTime: pickText(answer, 'expiresTime'),
  });
}

async function logout(): Promise<void> {
  // The user is signed out here even when the service cannot be reached.
  await signInApi.logout().catch(() => undefined);
  clearSession();
}
