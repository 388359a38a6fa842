import { Outlet, useLocation } from 'react-router';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { isPublicPage } from '#web/shared/navigation/isPublicPage.ts';
import { hasUserLeft } from '#web/shared/session/sessionStore.ts';
import { AuthSessionLoading } from '#web/shared/ui/loading/AuthSessionLoading.tsx';
import { Redirect } from './Redirect.tsx';

export function RequireSignIn() {
  const { status, lastUserId } = useAuth();
  const { pathname, search } = useLocation();
  if (status === 'checking') return <AuthSessionLoading />;
  if (status === 'anonymous' && !isPublicPage(pathname, search)) {
    const warning = lastUserId && !hasUserLeft() ? '登录已过期，请重新登录' : '';
    return <Redirect to="/login" state={{ from: pathname + search, fromUserId: lastUserId, warning }} />;
  }
  return <Outlet />;
}
